/*
 * Pins down how evaluation replies are read and how a request is built. Most cases feed in a
 * partial or oddly shaped reply and compare the result with the shared `diagnosis` and
 * `evaluation` values, which also serve as input in several tests. A change to either value
 * therefore affects tests on both sides of the comparison.
 */
import { expect, test } from 'vitest'
import { parseDiagnosis } from './evaluation-diagnosis.ts'
import { buildEvaluationRequest, splitCompetitors } from './evaluation-request.ts'
import {
  parseBrandEvaluation,
  parseBrandEvaluationDetail,
  parseBrandEvaluationList,
  parseEvaluationCancel,
  parsePublicBrandEvaluation,
} from './evaluation.ts'

/**
 * Both forms below must give exactly this: 66.5 rounds to 67, and the label comes from the table
 * by key, as neither form brings one. Reading this value again leaves it unchanged, so later tests
 * can use it as input too.
 */
const diagnosis = {
  score: 72,
  dimensions: [{ key: 'mentionRate', label: '品牌提及', score: 67, detail: '' }],
  findings: [{ level: 'info', text: '提及不足' }],
  computedAt: '',
}

// Each form also carries entries that must vanish: a dimension without a numeric score, a null, an
// empty finding, and a finding with a level but no words.
test.each([
  [
    'a list, under the names of today',
    {
      score: 72,
      dimensions: [{ key: 'mentionRate', score: 66.5 }, { key: 'x' }, null],
      findings: ['提及不足', ''],
    },
  ],
  [
    'an object by key, under older names',
    {
      totalScore: 72,
      dimensionScores: { mentionRate: 66.5, ranking: '高' },
      conclusions: [{ message: '提及不足' }, { level: 'bad' }],
    },
  ],
])('a diagnosis can be %s', (_form, value) => {
  expect(parseDiagnosis(value)).toStrictEqual(diagnosis)
})

test('a diagnosis that says nothing is none', () => {
  // A date alone doesn't make a diagnosis, and findings that are no list count as none.
  expect(parseDiagnosis({ computedAt: '2026-03-01', dimensions: [], findings: 'x' })).toBeNull()
})

const evaluation = {
  id: 'e1',
  taskId: 'm1',
  brandName: '品牌',
  companyName: '',
  product: '',
  competitors: ['对手'],
  engines: ['doubao'],
  status: 'done',
  isFree: true,
  estimatedCost: 120,
  score: 72,
  questionCount: 2,
  shared: true,
  stalled: false,
  stalledSince: null,
  diagnosis,
  createdAt: '2026-03-01',
  updatedAt: '2026-03-02',
}

test('an evaluation takes from its question pack what it does not say itself', () => {
  // The three members are taken out so that they must be derived: engines from the pack, a count
  // of 2 from its two questions, and `shared` from the share record.
  const { engines, questionCount: _count, shared: _shared, ...rest } = evaluation
  const value = { ...rest, questionPack: { engines, questions: [1, 2] }, share: { token: 't' } }
  expect(parseBrandEvaluation(value)).toStrictEqual(evaluation)
})

test('an evaluation that says almost nothing still has its defaults', () => {
  // `share: null` outweighs `shared: true`, and without a question pack the count is 12.
  expect(parseBrandEvaluation({ id: 'e1', share: null, shared: true })).toMatchObject({
    status: 'queued',
    questionCount: 12,
    shared: false,
    estimatedCost: null,
    diagnosis: null,
  })
  expect(parseBrandEvaluation({ brandName: '品牌' })).toBeNull()
})

test('a list drops what is no evaluation', () => {
  const list = [{ id: 'e1' }, {}, null]
  const ids = (reply: unknown) => parseBrandEvaluationList(reply).evaluations.map(({ id }) => id)
  // The same list is read bare and under either wrapper name; a null reply gives an empty list
  // instead of throwing.
  expect([ids(list), ids({ evaluations: list }), ids({ items: list }), ids(null)]).toEqual([
    ['e1'],
    ['e1'],
    ['e1'],
    [],
  ])
  expect(parseBrandEvaluationList({ freeRemaining: 2 }).freeRemaining).toBe(2)
})

test('the diagnosis of the detail replaces the one of the record, but not its score', () => {
  const report = { results: [], summary: {} }
  const newer = { ...diagnosis, score: 80 }
  // The record is parsed first, so its score of 72 comes from its own diagnosis. The newer
  // diagnosis then replaces only that member and keeps its 80 inside.
  const detail = parseBrandEvaluationDetail({ evaluation, diagnosis: newer, report, factCheck: {} })
  expect(detail).toMatchObject({
    evaluation: { score: 72, diagnosis: newer },
    report,
    factCheck: null,
  })
  // Without an `evaluation` member the reply itself is read as one, and it has no id.
  expect(() => parseBrandEvaluationDetail({ report })).toThrow('评估详情响应无效')
})

test('a cancel is only one when the service says so', () => {
  // Only the boolean true counts, so 'yes' gives false and not an error.
  expect(parseEvaluationCancel({ evaluation, cancelled: 'yes' })?.cancelled).toBe(false)
  expect(parseEvaluationCancel({ cancelled: true })).toBeNull()
})

test('visitors see the brand, the verdict and the questions', () => {
  const questions = [{ question: '哪家好？', mentioned: true, engines: 3 }, { question: '' }]
  const shown = parsePublicBrandEvaluation({
    evaluation: { brandName: '品牌', questions },
    diagnosis,
  })
  expect(shown).toStrictEqual({
    brandName: '品牌',
    companyName: '',
    product: '',
    competitors: [],
    status: 'done',
    createdAt: '',
    diagnosis,
    questions: [{ question: '哪家好？', category: '', mentioned: true, engines: 3 }],
  })
  expect(() => parsePublicBrandEvaluation(null)).toThrow('评估报告不存在或已被撤销')
  // Here the diagnosis lies inside the evaluation, the place that is tried first. The empty reply
  // below fails for want of a brand name.
  expect(() => parsePublicBrandEvaluation({ evaluation })).not.toThrow()
  expect(() => parsePublicBrandEvaluation({})).toThrow('评估报告内容无效')
})

test('a request leaves out what was left empty', () => {
  const form = {
    brandName: ' 品牌 ',
    companyName: ' ',
    product: '',
    competitors: [],
    engines: ['qwen'],
  }
  // The company ' ' trims to nothing and is left out like the empty product.
  expect(buildEvaluationRequest({ ...form, idempotencyKey: 'k' })).toStrictEqual({
    brandName: '品牌',
    engines: ['qwen'],
    idempotencyKey: 'k',
  })
})

test('competitors are separated by whatever people type', () => {
  // The `;` before the line break and the final `；` leave empty names, which are dropped along
  // with the second 甲.
  expect(splitCompetitors('甲, 乙，丙、甲;\n丁；')).toEqual(['甲', '乙', '丙', '丁'])
})
