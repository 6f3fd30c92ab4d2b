import { ConsoleApi } from '../index.ts'

type Api = typeof ConsoleApi
export type Method = keyof Api

/** Every method but those that take no arguments. */
type Samples = {
  [Name in Method as Parameters<Api[Name]> extends [] ? never : Name]: Parameters<Api[Name]>
}

export const METHODS = Object.keys(ConsoleApi) as Method[]

export function sampleArguments(method: Method): readonly unknown[] {
  return method in SAMPLES ? SAMPLES[method as keyof Samples] : []
}

/** Calls a method of `ConsoleApi`, with its sample arguments unless others are given. */
export function callSample(method: Method, args = sampleArguments(method)): Promise<unknown> {
  return (ConsoleApi[method] as (...args: readonly unknown[]) => Promise<unknown>)(...args)
}

/** The key under which a write is sent. */
const KEY = '0b0f6f0c-3c55-4f0e-9a51-5d1c7f3f5a10'
const REQUEST = 'request-1'
const TIME = '2026-03-02T08:30:00.000Z'

const { signal } = new AbortController()
const options = { signal, retainSession: true }
const image = new File(['image'], 'filter.png', { type: 'image/png' })
const storedImage = `/uploads/${'5e'.repeat(32)}.png`

const expected = { expectedAttempt: 1, expectedUpdatedAt: TIME }
const moment = { date: '2026-03-09', time: '09:30' }
const newTasks = {
  contentIds: ['article-1'],
  platformAccounts: ['platform-account-1'],
  declareAI: true,
  imagePolicy: 'text-only',
}
const video = { title: '滤芯更换演示', description: '三步更换滤芯', posterImageId: 'image-1' }
const videoFacts = { durationSec: 32, width: 1920, height: 1080 }

const knowledge: Parameters<Api['addKnowledge']>[0] = {
  title: '滤芯寿命',
  content: '家用滤芯可用十二个月。',
  source: '产品手册',
  category: 'product',
  imageUrls: [],
  albumCategoryIds: [],
  relatedKeywords: ['滤芯'],
}
const command: Parameters<Api['generatePrompt']>[0] = {
  name: '选购指南',
  brandName: '示例净水',
  direction: 'selection',
  questionIds: ['question-1'],
  knowledgeIds: ['knowledge-1'],
  albumCategoryIds: [],
  competitorBrands: ['清泉'],
  brandPosition: 1,
}
const template = { ...command, promptText: '写一篇净水器选购指南。' }
const generation = { articleCount: 2, planName: '三月选购', platformStyle: 'zhihu' } as const
const websiteTask = {
  name: '每周选购文章',
  sourceType: 'command',
  commandTemplateId: 'template-1',
  promptText: '',
  frequency: 'weekly',
  runTime: '09:30',
  weekdays: [1],
  monthDay: 1,
  articleCount: 1,
  enabled: true,
}
const trainingTask = { title: '更正滤芯寿命', brandName: '示例净水' }

const SAMPLES: Samples = {
  // Signing in, accounts
  login: ['user', 'vyr-demo'],
  loginClient: ['client', 'vyr-demo'],
  me: [options],
  changePassword: ['vyr-demo', 'vyr-demo-2'],
  accountDirectory: [signal],
  creditCosts: [signal],
  createManagedAccount: [{ role: 'user', username: 'new-user', password: 'vyr-demo' }],
  updateManagedAccount: ['account-1', { displayName: '示例净水' }],
  clearIndependentModelMarks: [{ dryRun: true, agentId: 'agent-1' }],
  migrateManagedAccount: [
    {
      sourceAgentId: 'agent-1',
      targetAgentId: 'agent-2',
      accountId: 'account-1',
      accountType: 'user',
    },
  ],
  loginGroup: ['account-1', signal],
  saveLoginGroup: [
    'account-1',
    {
      revision: 3,
      clientAccountIds: ['client-1'],
      defaultClientAccountId: 'client-1',
      platformAccountLimit: 2,
    },
  ],
  assignLoginDevice: [
    'account-1',
    'device-1',
    { revision: 3, clientAccountId: 'client-1', status: 'active' },
  ],
  desktopCommand: ['account-1', 'device-1', { id: KEY, kind: 'update-client' }, signal],
  clientMonitoring: ['account-1', signal],
  createUser: [{ username: 'new-user', password: 'vyr-demo' }],
  updateUser: ['user-1', { displayName: '示例净水' }],
  deleteUser: ['user-1'],
  createPartner: [{ username: 'new-partner', password: 'vyr-demo' }],
  updatePartner: ['partner-1', { displayName: '示例渠道' }],
  deletePartner: ['partner-1'],
  partnerUsers: ['partner-1'],
  updateClientUser: ['client-1', { displayName: '示例桌面端' }],
  createAgent: [{ username: 'new-agent', password: 'vyr-demo' }],
  updateAgent: ['agent-1', { displayName: '华东数字营销' }],
  deleteAgent: ['agent-1'],
  agentAccounts: ['agent-1', signal],
  impersonate: ['user', 'account-1'],

  // Desktop clients and publishing
  desktopDashboard: ['vyrak_1'],
  desktopArticles: ['vyrak_1', 'summary=1'],
  desktopArticleSettings: ['vyrak_1'],
  saveArticleSettings: ['vyrak_1'],
  saveMonitorSettings: ['vyrmk_1'],
  desktopMonitorList: ['vyrmk_1'],
  desktopPublishTasks: ['task-1'],
  desktopPublicationRecordIndex: ['5e'.repeat(32), true],
  desktopPublicationRecordDetails: [['task-1', 'task-2']],
  desktopPublishArticleTasks: ['article-1'],
  desktopPublishTaskView: ['calendar', '2026-03-02', '2026-03-08'],
  desktopPublishQueue: [newTasks, KEY],
  replacePublishAccount: ['task-1', { platformAccountId: 'platform-account-2', ...expected }, KEY],
  confirmPublishResult: [
    'task-1',
    { ...expected, result: 'reviewing', url: '', confirmed: true, requestId: REQUEST },
  ],
  cancelPublishTask: ['task-1', expected],
  managePublishTask: ['task-1', { requestId: REQUEST, action: 'archive', ...expected }],
  retryPublishTask: ['task-1', true, expected, moment],
  archiveAttentionPublishTasks: [REQUEST],
  publishingMaterialPreflight: [{ ...newTasks, mode: 'queue' }],
  schedulePublish: [{ ...newTasks, ...moment }, KEY],
  reschedulePublishTask: ['task-1', { ...moment, ...expected }],
  runScheduled: ['task-1'],
  douyinVideoPublishContext: ['vyrak_1'],
  publishDouyinVideos: [
    { videoIds: ['video-1'], platformAccountIds: ['platform-account-1'], mode: 'queue', ...video },
    KEY,
    'vyrak_1',
  ],
  latestPublicationAccess: ['task-1'],
  inspectPublicationAccess: ['task-1', REQUEST],
  accountUnbind: ['platform-account-1'],

  // Money
  accountFundsBalance: ['media', signal],
  accountFundsOperation: [
    {
      requestId: KEY,
      action: 'recharge',
      targetId: 'account-1',
      amount: '100.00',
      reason: '续费',
      expiryDays: 365,
    },
    signal,
  ],
  creditsBalance: [signal],
  creditsTransactions: [{ page: 2, pageSize: 50, userId: 'account-1' }, signal],
  saveCreditCosts: [{ articleGeneration: 2 }],
  expiryOptions: [signal],
  recharge: ['account-1', 100, KEY, 365],
  deduct: ['account-1', 5, KEY, '更正'],
  mediaTransfer: ['account-1', 100, KEY],

  // Settings
  saveDesktopUpdateSettings: [
    {
      enabled: true,
      title: '新版本',
      notes: '修复问题',
      releaseId: 'release-1',
      expectedVersion: 4,
    },
  ],
  aiAssistStatus: [signal],
  saveAiAssistPolicy: [
    {
      enabled: true,
      disabledTargets: ['zhihu'],
      probeEnabled: false,
      probeDisabledTargets: [],
    },
  ],
  saveLlm: [{ baseUrl: 'https://model.example/v1', model: 'writer-1' }],
  saveOss: [{ bucket: 'demo', region: 'cn-hangzhou' }],
  savePlatformBrand: [{ title: 'VYR', logoUrl: '', name: 'VYR', brandMark: 'V' }],
  brand: [{ signal }],
  saveBrand: [{ companyName: '示例净水科技有限公司' }, { signal }],
  uploadBrandLogo: [image, KEY, { signal }],
  uploadBrandWechatQr: [image, KEY, { signal }],
  knowledgeById: ['knowledge-1'],
  addKnowledge: [knowledge, KEY],
  updateKnowledge: ['knowledge-1', knowledge, KEY],
  deleteKnowledge: ['knowledge-1'],
  fetchKnowledgeUrl: ['https://brand.example/about'],
  uploadKnowledgeFile: [new File(['家用滤芯可用十二个月。'], 'manual.txt', { type: 'text/plain' })],
  saveDouyinShareSettings: [{ enabled: true, clientKey: 'demo-client' }],

  // Keywords, questions, words
  createKeyword: ['净水器', KEY, 1],
  deleteCheckKeyword: ['keyword-1'],
  deleteKeyword: ['keyword-1'],
  addQuestions: [['keyword-1'], ['净水器怎么选？'], 'selection', REQUEST],
  updateQuestion: ['question-1', { goalAchieved: true, expectedQuestion: '净水器怎么选？' }],
  batchQuestionStatus: [['question-1'], true],
  batchDeleteQuestions: [['question-1']],
  deleteCheckQuestion: ['question-1'],
  deleteQuestion: ['question-1'],
  generateQuestions: [{ keyword: '净水器', direction: 'selection' }, KEY],
  keywordGeneration: [REQUEST],
  addPrefixes: [['家用']],
  deletePrefix: ['prefix-1'],
  addSuffixes: [['推荐']],
  deleteSuffix: ['suffix-1'],
  wordLibraryClearPreview: ['prefixes'],
  clearWordLibrary: [
    { scope: 'prefixes', version: '5e'.repeat(32), requestId: REQUEST, confirmation: '清空' },
  ],

  // Writing
  getTemplate: ['template-1'],
  createTemplate: [template, KEY],
  updateTemplate: ['template-1', { ...template, expectedUpdatedAt: TIME }, KEY],
  deleteTemplate: ['template-1'],
  generatePrompt: [command, KEY],
  commandPromptRequest: [REQUEST],
  promptTemplate: ['platform'],
  savePromptTemplate: ['围绕问题写作。', 'platform', 2],
  resetPromptTemplate: ['platform', 2],
  generateByTemplates: [
    { ...generation, mode: 'command', templateIds: ['template-1'], targetEngine: '' },
    KEY,
  ],
  quickGenerate: [
    {
      ...generation,
      mode: 'quick',
      keywordId: '',
      keyword: '净水器',
      brandName: '示例净水',
      questionId: '',
      question: '净水器怎么选？',
      albumCategoryId: '',
      promptText: '',
    },
    KEY,
  ],
  biomimicExtract: ['https://news.example/article'],
  biomimicGenerate: [
    {
      ...generation,
      mode: 'biomimic',
      sourceUrl: 'https://news.example/article',
      sourceContent: '一篇关于净水器的文章。',
      brandName: '示例净水',
      brandKnowledgeId: 'knowledge-1',
      brandPosition: 1,
      albumCategoryIds: [],
    },
    KEY,
  ],
  articleRequest: [REQUEST],
  articlesPage: [{ page: 1, pageSize: 20, search: '', source: 'quick', state: '' }],
  articlesByIds: [['article-1', 'article-2']],
  createManualArticle: [{ title: '滤芯多久换', content: '<p>半年。</p>' }, REQUEST],
  getArticle: ['article-1'],
  updateArticle: [
    'article-1',
    { title: '滤芯多久换一次', content: '<p>十二个月。</p>', expectedUpdatedAt: TIME },
    KEY,
  ],
  deleteArticle: ['article-1'],
  batchDeleteArticles: [['article-1']],
  confirmArticle: ['article-1'],
  unconfirmArticle: ['article-1'],
  batchConfirm: [['article-1']],
  pushWebsite: ['article-1'],
  unpublishWebsite: ['article-1'],
  articleApiKeys: [options],
  createArticleApiKey: ['官网', { ...options, expiresAt: TIME }],
  updateArticleApiKey: ['key-1', 'disabled', options],
  deleteArticleApiKey: ['key-1', options],
  optimizationQuote: ['article-1', signal],
  analyzeArticle: [
    {
      articleId: 'article-1',
      expectedUpdatedAt: TIME,
      expectedCost: 2,
      instructions: '',
      knowledgeIds: [],
    },
    KEY,
  ],
  optimizationRequest: [REQUEST, signal],
  suggestions: ['article-1', signal],
  applySuggestion: ['suggestion-1', TIME, KEY],

  // Images and videos
  createAlbumCategory: ['安装案例'],
  deleteAlbumCategory: ['category-1'],
  uploadAlbum: [[image, image], 'category-1', KEY],
  deleteAlbum: ['image-1'],
  albumBatchTags: [['image-1'], ['滤芯']],
  albumBatchCategory: [['image-1'], 'category-1'],
  albumMaterial: [
    {
      items: [{ id: 'image-1', expectedUpdatedAt: TIME }],
      material: { kind: 'photo', capturedOn: '2026-02-01', location: { name: '', address: '' } },
    },
  ],
  albumRecyclePurge: [{ dryRun: true }],
  albumDescribe: [['image-1'], KEY, 1],
  albumDescriptionRequest: [REQUEST],
  prepareVideoUpload: [
    { filename: 'filter.mp4', mime: 'video/mp4', bytes: 1024, ...video, ...videoFacts },
    KEY,
    signal,
  ],
  completeVideoUpload: ['upload-1', { ...video, ...videoFacts }],
  abortVideoUpload: ['upload-1'],
  updateVideo: ['video-1', { ...video, expectedUpdatedAt: TIME }],
  deleteVideo: ['video-1'],
  videoRecyclePurge: [{ confirm: true, ids: ['video-1'] }],
  createImageTextGeneration: [
    {
      idempotencyKey: KEY,
      template: 'science',
      topic: '滤芯寿命',
      imageCount: 1,
      science: { title: '滤芯寿命', points: ['十二个月'] },
    },
    KEY,
  ],
  imageTextGeneration: ['generation-1'],
  imageTextWork: ['work-1'],
  createImageTextDraft: ['work-1'],
  douyinWorkShares: ['work-1'],
  createDouyinWorkShare: [
    'work-1',
    { title: '滤芯寿命', hashtags: ['净水'], imageIds: ['image-1'], requestId: KEY },
    KEY,
  ],
  douyinShareDetail: ['share-1'],
  confirmDouyinShareManual: ['share-1'],
  cancelDouyinShare: ['share-1'],
  brandAsset: [storedImage, { signal, websiteDesign: true }],
  articleAsset: [storedImage, { signal }],

  // Monitoring
  createMonitor: [{ brandName: '示例净水', brandDomain: 'brand.example' }],
  getMonitor: ['monitor-1'],
  updateMonitor: ['monitor-1', { brandName: '示例净水', expectedVersion: 2 }],
  executeMonitor: ['monitor-1', ['question-1'], ['doubao'], KEY],
  monitorJobs: ['monitor-1'],
  cancelMonitorJob: ['monitor-1', 'job-1'],
  monitorResults: ['monitor-1', '2026-03-01', '2026-03-07'],
  deleteMonitorResult: ['monitor-1', 'result-1'],
  monitorReport: ['monitor-1'],
  deleteMonitorCitation: ['monitor-1', 'citation-1'],
  monitorPlans: ['monitor-1'],
  createMonitorPlan: [
    'monitor-1',
    { jobId: 'job-1', engine: 'all', decision: 'accepted', evidenceIds: ['result-1'] },
  ],
  changeMonitorPlan: ['monitor-1', 'plan-1', 'ignored', 2],
  monitorRetests: ['monitor-1'],
  writeRetest: ['monitor-1', 'submit', { unitCost: 1, requestId: REQUEST }, 'retest-1'],
  monitorShare: ['monitor-1'],
  createMonitorShare: ['monitor-1'],
  revokeMonitorShare: ['monitor-1'],
  publicMonitorReport: ['share-1', { signal }],
  monitorMonthlyReport: ['2026-02', 'account-1'],
  addCompetitorBlacklist: ['清泉'],
  removeCompetitorBlacklist: ['清泉'],
  competitorsByQuestions: [['净水器怎么选？']],
  deleteCitationStats: [['citation-1'], signal],
  createQueryPlan: [
    {
      taskId: 'monitor-1',
      name: '每周查询',
      questionIds: ['question-1'],
      engines: ['doubao'],
      time: '09:30',
      timeZone: 'Asia/Shanghai',
      intervalDays: 7,
      totalRuns: 4,
      firstRunAt: TIME,
      expectedUnitCost: 1,
    },
    KEY,
  ],
  changeQueryPlan: ['plan-1', { action: 'resume', version: 2, expectedUnitCost: 1 }],
  monitorApiKeys: [options],
  createMonitorApiKey: ['官网', { ...options, expiresAt: TIME }],
  updateMonitorApiKey: ['key-1', 'disabled', options],
  deleteMonitorApiKey: ['key-1', options],
  draftMonitorTrainingPlan: [trainingTask],
  monitorTrainingCustomerMaterials: ['account-1'],
  createMonitorTrainingTask: [trainingTask],
  updateMonitorTrainingTask: ['training-1', trainingTask],
  deleteMonitorTrainingTask: ['training-1'],
  monitorTrainingRuns: ['training-1'],
  createBrandEvaluation: [{ brandName: '示例净水', engines: ['doubao'], idempotencyKey: KEY }, KEY],
  brandEvaluation: ['evaluation-1'],
  cancelBrandEvaluation: ['evaluation-1'],
  evaluationShare: ['evaluation-1'],
  createEvaluationShare: ['evaluation-1'],
  revokeEvaluationShare: ['evaluation-1'],
  publicBrandEvaluation: ['share-1', { signal }],

  // The website
  saveWebsiteProfile: ['示例净水成立于 2012 年。', 2, KEY],
  generateProfile: [2, KEY, 3],
  websiteProfileRequest: [REQUEST],
  saveBanners: [[{ id: 'banner-1', title: '好水好生活' }]],
  saveLinks: [[{ id: 'link-1', name: '示例商城', url: 'https://shop.example/' }]],
  saveWebsiteCategories: [{ categories: [{ key: 'product-1', name: '家用净水器' }] }],
  generateProductPage: ['product-1', '家用净水器', ['knowledge-1'], 'image-1'],
  saveGallery: [{ albumIds: ['category-1'] }],
  saveWebsiteVideos: [[{ id: 'website-video-1', videoId: 'video-1', ...video }]],
  saveFiling: ['沪ICP备00000000号'],
  saveWebsiteDomain: ['www.brand.example'],
  createDomainRequest: ['www.brand.example', '请开通', 'agent_login'],
  openPlatformSubdomain: ['demo'],
  reviewDomainAdmin: ['domain-request-1', 'approved', '已解析', '2'],
  savePromotion: [{ expectedVersion: '2', baiduToken: '' }, KEY],
  promotionReceipt: [REQUEST],
  promoGenerate: [KEY],
  promoCheck: [KEY, '2'],
  promoReadability: [KEY, '2'],
  promoBaidu: [KEY, '2', 'all'],
  promoIndexNow: [KEY, '2'],
  createWebsiteTask: [websiteTask, KEY],
  updateWebsiteTask: ['website-task-1', websiteTask, KEY],
  toggleWebsiteTask: ['website-task-1', true, 2, KEY, 3],
  deleteWebsiteTask: ['website-task-1', 2, KEY],

  // Logs
  operationLogs: [{ page: 2, pageSize: 50, category: 'login', search: 'user' }],
  recordDesktopClick: [{ label: '发布', pathname: '/publishing', eventId: REQUEST }],
  errorLogs: [{ page: 2, pageSize: 50, category: 'publish', search: 'user', status: 'open' }],
  errorLog: ['log-1'],
  errorLogBundle: ['log-1'],
  createErrorLog: [
    {
      clientEventId: REQUEST,
      category: 'publish',
      description: '无法发布',
      errorSummary: '无法发布',
      logContent: '没有错误',
      clientInfo: {},
      source: 'web',
    },
  ],
  updateErrorLog: ['log-1', { status: 'resolved', resolutionNote: '已修复', version: 1 }],
}
