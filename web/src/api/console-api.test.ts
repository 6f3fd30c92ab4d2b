import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { getSessionToken, setSession } from '../session/session-store.ts'
import { isNetworkFailure } from './replies.ts'
import requestTable from './testing/requests.txt?raw'
import { callSample, METHODS, sampleArguments, type Method } from './testing/samples.ts'
import { recordRequests, type SentRequest } from './testing/sent-requests.ts'

/** These read files, in a way of their own. */
const IMAGE_READERS: Method[] = ['brandAsset', 'articleAsset']
const methods = METHODS.filter((method) => !IMAGE_READERS.includes(method))

const page = location.href
// From any other page, a refused token would load the sign-in page.
beforeAll(() => history.replaceState(null, '', '/login'))
afterAll(() => history.replaceState(null, '', page))
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

test('every method sends what the service expects', async () => {
  const sent: Record<string, string> = {}
  for (const method of methods) sent[method] = await describeSample(method)
  const rows = requestTable.split('\n').filter((row) => row !== '')
  expect(sent).toEqual(Object.fromEntries(rows.map((row) => row.split(/ {2,}/u))))
})

/** The sample's request as the table has it. The service refuses the token. */
async function describeSample(method: Method): Promise<string> {
  setSession('token', { id: 'u1', username: 'ada', role: 'user' })
  const requests = recordRequests(() => new Response('', { status: 401 }))
  await callSample(method).catch(() => {})
  const { line, headers, body, signal } = requests[0]!
  const isAnonymous = !headers.authorization
  return [
    line.replace(' /api/', ' /'),
    describeBody(body, sampleArguments(method)),
    headers['idempotency-key'] && 'key',
    headers['x-vyr-article-key'] && 'article-key',
    signal && 'signal',
    isAnonymous && 'anonymous',
    !isAnonymous && getSessionToken() && 'retains-session',
  ]
    .filter(Boolean)
    .join(' ')
}

/** The names of its members, or `JSON` when it is one of the arguments. */
function describeBody(body: SentRequest['body'], args: readonly unknown[]): string {
  if (body instanceof FormData) return `form(${[...body.keys()].join(', ')})`
  if (args.some((arg) => typeof arg === 'object' && JSON.stringify(arg) === body)) return 'JSON'
  return body && `{${Object.keys(JSON.parse(body)).join(', ')}}`
}

test.each<[Method, unknown[], string]>([
  ['cancelPublishTask', ['t1'], 'POST /api/desktop/publish-queue/t1/cancel {}'],
  ['completeVideoUpload', ['u1'], 'POST /api/videos/uploads/u1/complete {}'],
  ['promoGenerate', [], 'POST /api/website/promotion/generate '],
  ['desktopArticles', [], 'GET /api/desktop/articles '],
  ['desktopPublishTasks', [], 'GET /api/desktop/publish-tasks '],
  [
    'desktopPublicationRecordIndex',
    [],
    'GET /api/desktop/publish-tasks?recordIndex=1&indexCache=1 ',
  ],
  [
    'desktopPublishTaskView',
    ['scheduled', '2026-03-02', '2026-03-08'],
    'GET /api/desktop/publish-tasks?scope=scheduled ',
  ],
  [
    'retryPublishTask',
    ['t1', undefined, { expectedAttempt: 1 }],
    'POST /api/desktop/publish-queue/t1/retry {"acknowledgeDuplicateRisk":false,"expectedAttempt":1}',
  ],
  ['monitorTrainingRuns', [], 'GET /api/monitor-training/runs '],
  ['monitorResults', ['m1'], 'GET /api/monitor/m1/results '],
  ['monitorResults', ['m1', '', '2026-03-07'], 'GET /api/monitor/m1/results?endDate=2026-03-07 '],
  ['writeRetest', ['m1', 'create', {}], 'POST /api/monitor/m1/retests {}'],
  ['accountFundsBalance', ['credit'], 'GET /api/credits/balance '],
  ['creditsTransactions', [], 'GET /api/credits/transactions?page=1&pageSize=20 '],
  [
    'creditsTransactions',
    [{ page: 0, userId: '' }],
    'GET /api/credits/transactions?page=0&pageSize=20&userId= ',
  ],
  ['operationLogs', [{ page: 0 }], 'GET /api/operation-logs?page=1&pageSize=20 '],
  ['errorLogs', [{ status: '' }], 'GET /api/error-logs?page=1&pageSize=20 '],
  ['promptTemplate', [], 'GET /api/command/prompt-template?scope=account '],
  [
    'createKeyword',
    ['净水器', 'k1'],
    'POST /api/brand-keywords {"keyword":"净水器","longTailKeywords":[]}',
  ],
  ['createArticleApiKey', ['官网'], 'POST /api/generation/api-keys {"name":"官网"}'],
  [
    'generateProductPage',
    ['p1', '净水器', []],
    'POST /api/website/generate-product-page {"categoryKey":"p1","categoryName":"净水器","knowledgeIds":[]}',
  ],
  [
    'createDomainRequest',
    ['a.example', ''],
    'POST /api/website/domain-requests {"domain":"a.example","requestNote":""}',
  ],
  [
    'promoBaidu',
    ['k1', '2'],
    'POST /api/website/promotion/push-baidu {"expectedVersion":"2","scope":"new"}',
  ],
])('%s with %j sends only what it was given', async (method, args, request) => {
  const requests = recordRequests()
  await callSample(method, args).catch(() => {})
  expect(requests.map(({ line, body }) => `${line} ${String(body)}`)).toEqual([request])
})

test('no argument reaches another address than that of its method', async () => {
  const requests = recordRequests()
  const misled: string[] = []
  for (const method of methods) {
    for (const index of sampleArguments(method).keys()) {
      const args = sampleArguments(method).with(index, 'a/b?c')
      requests.length = 0
      await callSample(method, args).catch(() => {})
      if (requests.some(({ line }) => line.includes('a/b?c'))) misled.push(method)
    }
  }
  // This one is given a whole query.
  expect(misled).toEqual(['desktopArticles'])
})

/** What becomes of an empty object: a refusal, or for lenient checks what they fill in. */
const OUTCOMES_OF_AN_EMPTY_REPLY: [unknown, Method[]][] = [
  ['登录响应格式无效', ['login', 'loginClient']],
  ['账号目录响应无效', ['accountDirectory']],
  [
    '账号响应无效',
    [
      'createManagedAccount',
      'updateManagedAccount',
      'updatePartner',
      'updateClientUser',
      'updateAgent',
    ],
  ],
  [
    '文章同步设置响应无效',
    ['desktopArticleSettings', 'saveArticleSettings', 'clearArticleSettings'],
  ],
  ['监控设置响应无效', ['monitorSettings', 'saveMonitorSettings', 'clearMonitorSettings']],
  ['当前服务尚不支持明确平台标题，请升级服务后重新检查', ['publishingMaterialPreflight']],
  ['发布任务字段无效', ['reschedulePublishTask']],
  ['发布任务响应无效', ['publishDouyinVideos']],
  ['链接检查响应无效', ['latestPublicationAccess', 'inspectPublicationAccess']],
  ['平台账号列表格式无效', ['platformAccounts']],
  ['知识摘要列表响应格式无效', ['knowledgeSummaries']],
  ['知识选项响应格式无效', ['knowledgeOptions']],
  ['知识标题格式无效', ['knowledgeById', 'addKnowledge', 'updateKnowledge']],
  ['提取标题格式无效', ['fetchKnowledgeUrl', 'uploadKnowledgeFile', 'biomimicExtract']],
  ['配置状态格式无效', ['douyinShareSettings', 'saveDouyinShareSettings']],
  ['抖音开放平台连通性检测状态无效', ['probeDouyinShareSettings']],
  ['词库保存响应格式无效', ['addPrefixes', 'addSuffixes']],
  ['词库预览响应无效', ['wordLibraryClearPreview']],
  ['词库清空回执无效', ['clearWordLibrary']],
  ['指令列表响应格式无效', ['commandTemplates']],
  ['指令标识须为 1～200 个字符的单行文本', ['getTemplate', 'createTemplate', 'updateTemplate']],
  ['指令生成结果格式无效', ['generatePrompt']],
  ['生成请求标识格式无效', ['commandPromptRequest', 'generateQuestions', 'keywordGeneration']],
  [
    '生文数据格式无效',
    ['generateByTemplates', 'quickGenerate', 'biomimicGenerate', 'articleRequest'],
  ],
  ['生文任务列表格式无效', ['articleRequests']],
  ['文章列表分页响应格式无效', ['articlesPage']],
  ['文章列表响应格式无效', ['articlesByIds']],
  ['文章标识须为 1～200 个字符', ['createManualArticle', 'getArticle', 'updateArticle']],
  ['文章优化参数须为对象', ['analyzeArticle', 'optimizationRequest']],
  ['文章优化任务列表无效', ['suggestions']],
  ['图片描述数据无效', ['albumDescribe', 'albumDescriptionRequest']],
  ['图片描述任务列表无效', ['albumDescriptionRequests']],
  ['图文生成单响应无效', ['createImageTextGeneration', 'imageTextGeneration']],
  ['图文作品响应无效', ['imageTextWork']],
  [[], ['imageTextWorks']],
  ['抖音扫码发布记录列表无效', ['douyinWorkShares']],
  [
    '任务标识格式无效',
    ['createDouyinWorkShare', 'douyinShareDetail', 'confirmDouyinShareManual', 'cancelDouyinShare'],
  ],
  [
    { share: null },
    [
      'monitorShare',
      'createMonitorShare',
      'revokeMonitorShare',
      'evaluationShare',
      'createEvaluationShare',
      'revokeEvaluationShare',
    ],
  ],
  ['分享报告不存在或已被撤销', ['publicMonitorReport']],
  [
    {
      plans: [],
      aggregate: { planCount: 0, uniqueQuestionCount: 0, totalRuns: 0, totalCharged: 0 },
    },
    ['queryPlans'],
  ],
  [null, ['createQueryPlan', 'changeQueryPlan', 'cancelBrandEvaluation']],
  [{ evaluations: [], freeRemaining: null }, ['brandEvaluations']],
  ['评估详情响应无效', ['brandEvaluation']],
  ['评估报告内容无效', ['publicBrandEvaluation']],
]

test('every reply with a check passes that check, and the others come as they are', async () => {
  recordRequests(() => Response.json({}))
  const outcomes: Record<string, unknown> = {}
  for (const method of methods) {
    outcomes[method] = await callSample(method).catch((error: Error) => error.message)
  }
  const checked = OUTCOMES_OF_AN_EMPTY_REPLY.flatMap(([outcome, names]) =>
    names.map((name) => [name, outcome]),
  )
  expect(outcomes).toEqual({
    ...Object.fromEntries(methods.map((method) => [method, {}])),
    ...Object.fromEntries(checked),
  })
})

test("no write takes a proxy's page for a success", async () => {
  const requests = recordRequests(() => new Response('<html>Please sign in to the network</html>'))
  const deceived: string[] = []
  for (const method of methods) {
    const hasSucceeded = await callSample(method).then(
      () => true,
      () => false,
    )
    if (hasSucceeded && !requests.at(-1)!.line.startsWith('GET ')) deceived.push(method)
  }
  expect(deceived).toEqual([])
  // Pages warn after a lost connection that the write may have been made.
  await expect(callSample('createUser')).rejects.toSatisfy(isNetworkFailure)
})

test('a write that is answered with the bare name of its status has succeeded', async () => {
  recordRequests(() => new Response('OK'))
  await expect(callSample('deleteUser')).resolves.toBeDefined()
})

test.each<[Method, object, unknown]>([
  [
    'createImageTextGeneration',
    { generation: { id: 'g1' } },
    expect.objectContaining({ id: 'g1' }),
  ],
  ['imageTextGeneration', { id: 'g1' }, expect.objectContaining({ id: 'g1' })],
  ['createQueryPlan', { plan: { id: 'p1' } }, expect.objectContaining({ id: 'p1' })],
  ['changeQueryPlan', { id: 'p1' }, expect.objectContaining({ id: 'p1' })],
  ['latestPublicationAccess', { check: null }, null],
])('%s finds its record in %j', async (method, reply, record) => {
  recordRequests(() => Response.json(reply))
  expect(await callSample(method)).toEqual(record)
})

test('questions are not waited for without end', async () => {
  const limit = vi.spyOn(AbortSignal, 'timeout')
  const requests = recordRequests()
  await callSample('generateQuestions').catch(() => {})
  expect(limit.mock.calls).toEqual([[45_000]])
  expect(requests[0]?.signal).toBe(limit.mock.results[0]?.value)
  limit.mockRestore()
})

test.each([
  ['too many', Array.from({ length: 201 }, String)],
  ['a blank one', [' ']],
  ['a long one', ['a'.repeat(201)]],
  ['one with a line break', ['a\nb']],
])('articles are not read by %s', async (_what, ids) => {
  const requests = recordRequests()
  await expect(callSample('articlesByIds', [ids])).rejects.toThrow('文章标识列表无效')
  expect(await callSample('articlesByIds', [[]])).toEqual([])
  expect(requests).toEqual([])
})
