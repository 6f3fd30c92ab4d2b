import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { continuePaidRequests } from '../../../service/families/funds/paid-requests.ts'
import { DEMO_IDS } from '../../../service/seed/accounts.ts'
import { seedOpenEvaluations } from '../../../service/seed/evaluations.ts'
import { asObject } from '../contracts/readers.ts'
import { newRequestId } from '../domain/request-id.ts'
import { callSample, sampleArguments, type Method } from './testing/samples.ts'
import { startStandIn } from './testing/stand-in.ts'

let now: number
let service: ReturnType<typeof startStandIn>
beforeEach(() => {
  now = Date.parse('2026-03-01T03:00:00.000Z')
  // Half a second passes whenever the service looks, so that no work takes long.
  service = startStandIn({ clock: () => (now += 500) })
})
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

type Account = 'user' | 'client' | 'agent' | 'platform'

/** The sample's first argument with changes, and a request id for it. */
const changed = (method: Method, change: object = {}) => [
  { ...(sampleArguments(method)[0] as object), ...change },
  newRequestId(),
]
const images = () => [...service.store.albumImages.keys()].slice(0, 3)
const promptText = '请写一篇三口之家选购净水器的文章，先给结论，再说明理由。'
const updatedAt = () => service.store.commandTemplates.get('template-1')!.updatedAt
const { agent, partner, user, client } = DEMO_IDS

test.each<[Account, Method, (() => unknown[]) | undefined, unknown]>([
  ['platform', 'accountDirectory', undefined, { accounts: { length: 44 }, parents: { length: 7 } }],
  ['platform', 'createManagedAccount', undefined, { username: 'new-user', role: 'user' }],
  ['platform', 'updateManagedAccount', () => [user, { maxUsers: 3 }], { id: user, maxUsers: 3 }],
  ['platform', 'updateAgent', () => [agent, { phone: '13900000000' }], { phone: '13900000000' }],
  ['agent', 'updatePartner', () => [partner, { maxUsers: 0 }], { id: partner, maxUsers: 0 }],
  [
    'agent',
    'updateClientUser',
    () => [client, { manualPublishConfirm: true }],
    { id: client, manualPublishConfirm: true },
  ],
  ['agent', 'creditCosts', undefined, { costs: { generation: 10 }, editable: true }],
  ['user', 'accountFundsBalance', undefined, { asset: 'media', balance: 1580.5, heldBalance: 260 }],

  ['user', 'knowledgeSummaries', undefined, { length: 8, 0: { title: '滤芯多久换一次' } }],
  ['user', 'knowledgeOptions', undefined, { length: 8 }],
  ['user', 'knowledgeById', undefined, { id: 'knowledge-1', category: 'faq' }],
  ['user', 'addKnowledge', undefined, { title: '滤芯寿命' }],
  ['user', 'updateKnowledge', undefined, { id: 'knowledge-1', title: '滤芯寿命' }],
  ['user', 'fetchKnowledgeUrl', undefined, { source: 'https://brand.example/about' }],
  [
    'user',
    'uploadKnowledgeFile',
    undefined,
    { title: 'manual', content: '家用滤芯可用十二个月。' },
  ],

  ['user', 'addPrefixes', () => [['家用', '出租屋']], { added: 1, skipped: 1 }],
  ['user', 'addSuffixes', () => [['哪里修']], { added: 1, skipped: 0 }],
  ['user', 'wordLibraryClearPreview', undefined, { counts: { prefixes: 7, suffixes: 0 } }],

  ['user', 'commandTemplates', undefined, { length: 12, 3: { missingQuestionCount: 1 } }],
  ['user', 'getTemplate', undefined, { name: '三口之家选购指南', needsReview: false }],
  ['user', 'createTemplate', () => changed('createTemplate', { promptText }), { name: '选购指南' }],
  [
    'user',
    'updateTemplate',
    () => [
      'template-1',
      ...changed('createTemplate', { promptText, expectedUpdatedAt: updatedAt() }),
    ],
    { id: 'template-1', name: '选购指南' },
  ],
  ['user', 'biomimicExtract', undefined, { source: 'https://news.example/article' }],

  ['user', 'imageTextWorks', undefined, { length: 8, 2: { status: 'partial', refunded: 7 } }],
  ['user', 'imageTextWork', undefined, { title: '滤芯三年账本', items: { length: 2 } }],
  ['user', 'imageTextGeneration', () => ['work-4'], { status: 'failed', settled: 0 }],

  ['user', 'monitorReport', undefined, { results: { length: 150 } }],
  ['user', 'queryPlans', undefined, { plans: { length: 6 }, aggregate: { totalRuns: 18 } }],
  [
    'user',
    'createQueryPlan',
    () => changed('createQueryPlan', { expectedUnitCost: 3 }),
    { name: '每周查询', status: 'active', unitCost: 3 },
  ],
  [
    'user',
    'changeQueryPlan',
    () => ['plan-2', { action: 'resume', version: 1, expectedUnitCost: 3 }],
    { pricePaused: false, unitCost: 3, version: 2 },
  ],
  ['user', 'brandEvaluations', undefined, { evaluations: { length: 4 }, freeRemaining: 0 }],
  [
    'user',
    'brandEvaluation',
    undefined,
    {
      evaluation: { status: 'done', score: expect.any(Number) },
      report: { results: { length: 36 } },
      factCheck: { summary: { checkedCount: expect.any(Number) } },
    },
  ],
  [
    'user',
    'cancelBrandEvaluation',
    () => {
      seedOpenEvaluations(service)
      return ['evaluation-3']
    },
    { cancelled: true, evaluation: { status: 'cancelled' } },
  ],

  ['user', 'login', undefined, { user: { username: 'user' } }],
  ['client', 'loginClient', undefined, { user: { role: 'client' } }],
  ['user', 'platformBrand', undefined, { name: 'VYR系统', source: 'default' }],
  ['user', 'albumCategories', undefined, { length: 5, 0: { name: '产品图', count: 14 } }],
])('%s may call %s, and the reply passes its check', async (account, method, args, reply) => {
  await service.signIn(account)
  const found = await callSample(method, args?.())
  expect({ found }).toMatchObject({ found: reply })
})

const credit = () => callSample('accountFundsBalance', ['credit']).then(asObject)

test.each<[Method, () => unknown[], price: number]>([
  ['addKnowledge', () => changed('addKnowledge'), 2],
  ['generateQuestions', () => changed('generateQuestions', { expectedCost: 5 }), 5],
  ['generatePrompt', () => changed('generatePrompt', { expectedCost: 1 }), 1],
  ['albumDescribe', () => [images(), newRequestId(), 1], 3],
  ['createImageTextGeneration', () => changed('createImageTextGeneration'), 7],
])('%s is charged once, however often it is sent', async (method, args, price) => {
  await service.signIn('user')
  const before = await credit()
  const [request, key, ...others] = args()
  const reply = asObject(await callSample(method, [request, key, ...others]))
  const repeated = await callSample(method, [request, key, ...others])
  expect(repeated).toEqual('replayed' in reply ? { ...reply, replayed: true } : reply)
  now += 60_000
  expect(await credit()).toMatchObject({
    balance: Number(before.balance) - price,
    heldBalance: before.heldBalance,
  })

  const other = Array.isArray(request)
    ? request.slice(1)
    : { ...(request as object), title: '其他' }
  await expect(callSample(method, [other, key, ...others])).rejects.toMatchObject({
    details: { code: 'IDEMPOTENCY_CONFLICT' },
  })
})

test.each<[Method, () => unknown[], Method, unknown]>([
  [
    'generateQuestions',
    () => changed('generateQuestions'),
    'keywordGeneration',
    { status: 'succeeded', result: { items: { 0: { direction: 'selection' } } } },
  ],
  [
    'generatePrompt',
    () => changed('generatePrompt'),
    'commandPromptRequest',
    { status: 'succeeded', result: { cost: 1 } },
  ],
  [
    'albumDescribe',
    () => [images(), newRequestId()],
    'albumDescriptionRequest',
    { status: 'succeeded', completed: 3, cost: 3 },
  ],
])('what became of %s can be read back by its request id', async (method, args, read, state) => {
  await service.signIn('user')
  const sent = args()
  await callSample(method, sent)
  now += 60_000
  expect(await callSample(read, [sent[1]])).toMatchObject(state as object)
})

test('work that the model gives up costs only what was done', async () => {
  await service.signIn('user')
  const before = await credit()
  const key = newRequestId()
  await callSample('albumDescribe', [images(), key])
  // Not through a request, which looks at the clock so often that a second image could be done.
  const paid = service.store.paidRequests.at(-1)!
  while (paid.results.length === 0) continuePaidRequests(service.store)
  service.store.modelFailure = { error: '模型暂时不可用', code: 'MODEL_UNAVAILABLE' }
  now += 60_000
  expect(await callSample('albumDescriptionRequests', [])).toMatchObject([
    { status: 'partial', completed: 1, cost: 1, reserved: 0, code: 'MODEL_UNAVAILABLE' },
  ])
  expect((await credit()).balance).toBe(Number(before.balance) - 1)
  // Where the result is the reply, there is none, and sending it again changes nothing.
  await expect(callSample('generatePrompt', changed('generatePrompt'))).rejects.toMatchObject({
    details: { code: 'MODEL_UNAVAILABLE', terminal: true },
  })
})

test('a price or a version that has moved on is refused', async () => {
  await service.signIn('agent')
  const { costs } = asObject(await callSample('creditCosts'))
  await callSample('saveCreditCosts', [{ ...asObject(costs), knowledge: 4 }])
  await service.signIn('user')
  const refusals: [Method, unknown[], string][] = [
    ['addKnowledge', changed('addKnowledge', { expectedCost: 2 }), 'KNOWLEDGE_PRICE_CHANGED'],
    [
      'updateKnowledge',
      ['knowledge-1', ...changed('addKnowledge', { expectedUpdatedAt: 'old' })],
      'knowledge_changed',
    ],
    ['updateTemplate', sampleArguments('updateTemplate').slice(), 'COMMAND_CHANGED'],
    ['clearWordLibrary', sampleArguments('clearWordLibrary').slice(), 'LIBRARY_CHANGED'],
    ['changeQueryPlan', ['plan-1', { action: 'pause', version: 9 }], 'VERSION_CONFLICT'],
  ]
  for (const [method, args, code] of refusals) {
    await expect(callSample(method, args), method).rejects.toMatchObject({ details: { code } })
  }
})

test('a word library is cleared once, as it was previewed', async () => {
  await service.signIn('user')
  const { version } = asObject(await callSample('wordLibraryClearPreview', ['all']))
  const request = { scope: 'all', version, requestId: newRequestId(), confirmation: '清空' }
  const receipt = asObject(await callSample('clearWordLibrary', [request]))
  expect(receipt).toMatchObject({ deleted: { keywords: 5, questions: 13 }, replayed: false })
  await callSample('addPrefixes', [['新词']])
  expect(await callSample('clearWordLibrary', [request])).toEqual({ ...receipt, replayed: true })
  expect(await callSample('prefixes')).toMatchObject([{ prefix: '新词' }])
})

test.each<[Method, Method, Method, string, Method]>([
  ['createMonitorShare', 'monitorShare', 'revokeMonitorShare', 'monitor-1', 'publicMonitorReport'],
  [
    'createEvaluationShare',
    'evaluationShare',
    'revokeEvaluationShare',
    'evaluation-1',
    'publicBrandEvaluation',
  ],
])('%s opens a report to anyone until it is revoked', async (create, read, revoke, id, open) => {
  await service.signIn('user')
  const { share } = asObject(await callSample(create, [id]))
  const { token, createdAt } = asObject(share)
  expect(await callSample(read, [id])).toMatchObject({ share: { token: '', createdAt } })
  expect(JSON.stringify(await callSample(open, [token]))).toContain('示例净水')
  expect(await callSample(revoke, [id])).toEqual({ share: null })
  await expect(callSample(open, [token])).rejects.toThrow('分享链接不存在或已被撤销')
})

test('an article made of a work has its words, and is declared as a model’s', async () => {
  await service.signIn('user')
  const { articleId } = asObject(await callSample('createImageTextDraft'))
  const { title, content, via } = service.store.articles.get(String(articleId))!
  expect({ title, via }).toEqual({ title: '滤芯三年账本', via: 'llm' })
  expect(content).toMatch(
    /^<p>棉芯半年一换<\/p>\n<p>活性炭一年一换<\/p>\n<p>反渗透膜两年一换<\/p>\n<p><img/u,
  )
})

test('works are shared to Douyin once the platform has set its application up', async () => {
  await service.signIn('user')
  expect(await callSample('douyinWorkShares')).toMatchObject({ available: false })
  await service.signIn('platform')
  const secret = { clientKey: 'demo-client', clientSecret: 'demo-secret' }
  await callSample('saveDouyinShareSettings', [{ ...secret, enabled: true, version: 0 }])
  const settings = await callSample('douyinShareSettings')
  expect(settings).toMatchObject({ configured: true, secretMasked: '********cret', version: 1 })
  expect(await callSample('probeDouyinShareSettings')).toMatchObject({ ok: true })

  await service.signIn('user')
  const { imageIds } = asObject(await callSample('imageTextWork'))
  const share = async () => {
    const requestId = newRequestId()
    const request = { title: '滤芯三年账本', hashtags: ['净水'], imageIds, requestId }
    return asObject(await callSample('createDouyinWorkShare', ['work-1', request, requestId])).id
  }
  const [first, second] = [await share(), await share()]
  expect(await callSample('confirmDouyinShareManual', [first])).toMatchObject({
    status: 'published',
    verification: 'user-confirmed',
  })
  expect(await callSample('cancelDouyinShare', [second])).toMatchObject({ status: 'cancelled' })
  const third = await share()
  now += 60 * 60_000
  expect(await callSample('douyinShareDetail', [third])).toMatchObject({ status: 'expired' })
  expect(await callSample('douyinWorkShares')).toMatchObject({
    available: true,
    shares: [{ id: third }, { id: second }, { id: first }],
  })
})

test.each<[Account, string, object]>([
  ['platform', user, { kind: 'grant', wallets: { length: 1 } }],
  ['agent', user, { kind: 'transfer', wallets: { length: 2 } }],
])('%s recharges an account once', async (account, targetId, receipt) => {
  await service.signIn(account)
  const request = { requestId: newRequestId(), action: 'recharge', targetId, reason: '续费' }
  const args = [{ ...request, amount: '100.00' }]
  const reply = await callSample('accountFundsOperation', args)
  expect(reply).toMatchObject({ ok: true, amount: 100, ...receipt })
  expect(await callSample('accountFundsOperation', args)).toEqual(reply)
  const { items } = asObject(
    await callSample('creditsTransactions', [{ page: 1, pageSize: 2, userId: targetId }]),
  )
  expect(items).toMatchObject([{ amount: 100, balance: 3368 }, { type: 'reserve' }])
})
