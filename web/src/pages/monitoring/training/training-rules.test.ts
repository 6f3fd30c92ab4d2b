import { expect, test } from 'vitest'
import {
  readCustomerMaterials,
  readEngineDialogue,
} from '../../../contracts/monitoring/training.ts'
import { blankTrainingTask, parseTrainingConditions, withMaterials } from './training-form.ts'
import { countSatisfiedEngines, trainingOutcomeBadge } from './training-outcome.ts'

test.each([
  ['1. A\r\n2) a\n- Ａ\n', ['A']],
  ['（b） ①、质保\n12 个月\n120 家门店', ['质保', '个月', '120 家门店']],
])('the conditions of %j', (text, conditions) => {
  expect(parseTrainingConditions(text)).toEqual(conditions)
})

test("a customer's materials replace the brand, and leave what was typed as title and question", () => {
  const typed = { ...blankTrainingTask, title: '旧名', brandName: '旧牌', industry: '净水' }
  const materials = readCustomerMaterials({
    customer: { username: 'shop' },
    brand: { competitors: '清泉', contactWechat: 'wx', contactAddress: '杭州' },
    knowledge: [
      { title: '空', content: ' ' },
      { title: '滤芯', content: '易\n\n换' },
    ],
    questions: [{ question: '哪家好？' }],
  })
  expect(withMaterials(typed, materials)).toEqual({
    ...typed,
    brandName: 'shop',
    initialQuestion: '哪家好？',
    sellingPoints: '主要对比品牌：清泉\n公开联系信息：微信 wx；地址 杭州\n【滤芯】易 换',
  })
})

test('nothing stays of another customer whose materials were added before, but what was typed does', () => {
  const first = readCustomerMaterials({
    customer: { username: 'shop' },
    brand: {
      brandName: '示例净水',
      brandDomain: 'water.example',
      industry: '净水',
      contactPhone: '1',
    },
    questions: [{ question: '哪家好？' }, { question: '多久换芯？' }],
  })
  const second = readCustomerMaterials({ customer: { username: 'bakery' } })
  const chosen = { ...withMaterials(blankTrainingTask, first), initialQuestion: '多久换芯？' }
  const extended = { ...chosen, sellingPoints: `${chosen.sellingPoints}\n【滤芯】易换` }
  expect(withMaterials(extended, second, first)).toEqual(withMaterials(blankTrainingTask, second))

  const typed = {
    title: '春季',
    brandDomain: 'a.example',
    industry: '烘焙',
    initialQuestion: '贵吗？',
  }
  expect(withMaterials({ ...chosen, ...typed }, second, first)).toMatchObject(typed)
})

test.each([
  [
    { status: 'running', turns: [{}], stopReason: 'verified_admitted' },
    '正在对话（已完成 1 轮）',
    1,
  ],
  [
    { stopReason: 'verify_failed', goalSatisfied: true, verified: false },
    '曾承认 · 换问法复验未通过',
    0,
  ],
  [
    { stopReason: 'max_turns_reached', finalEvaluation: { verdict: 'partial' } },
    '达轮次上限 · 仍有未承认项',
    0,
  ],
  [{ stopReason: 'max_turns_reached', finalEvaluation: { satisfied: true } }, '已承认全部条件', 1],
  [{ finalEvaluation: {}, guidedAchieved: true }, '已提及品牌 · 尚未全部承认', 0],
  [{ finalMentioned: true }, '首轮未提及 → 引导成功提及', 0],
  [{ initialMentioned: true, guidedAchieved: true }, '中间轮次曾提及品牌', 0],
])('the dialogue %j reads %s', (record, label, satisfied) => {
  const result = readEngineDialogue(record)
  expect([trainingOutcomeBadge(result)[0], countSatisfiedEngines([result])]).toEqual([
    label,
    satisfied,
  ])
})
