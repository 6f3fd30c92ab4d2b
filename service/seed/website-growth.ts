import { NEVER_RUN, nextRunOf, type ArticleTask } from '../families/website/article-task-runs.ts'
import {
  basisOf,
  promotionOf,
  publicUrls,
  type PromotionAction,
} from '../families/website/promotion-records.ts'
import type { Visit } from '../families/website/visits.ts'
import { websiteOf } from '../families/website/website-records.ts'
import type { Store } from '../store.ts'
import { DEMO_IDS } from './accounts.ts'
import { daysAgo, minutesAgo } from './time.ts'

const ownerId = DEMO_IDS.user

/** What brings visitors to the published site, and the visitors. */
export function seedWebsiteGrowth(store: Store): void {
  seedTasks(store)
  seedPromotion(store)
  seedVisits(store)
}

function seedTasks(store: Store): void {
  const command = (id: string) =>
    ({ sourceType: 'command', commandTemplateId: id, promptText: '', customConfig: {} }) as const
  const tasks: Partial<ArticleTask>[] = [
    { name: '双十一导购专题', ...command('deleted'), enabled: false, totalSuccessCount: 6 },
    {
      name: '每月选购盘点',
      ...command('template-1'),
      frequency: 'monthly',
      monthDay: 5,
      articleCount: 5,
      enabled: false,
      unitCost: 8,
      pricePause: true,
      lastError: '生文单价已涨至 10 算力/篇，计划已自动暂停',
      totalSuccessCount: 10,
    },
    {
      name: '安装案例周报',
      frequency: 'weekly',
      weekdays: [1, 4],
      articleCount: 3,
      lastStatus: 'failed',
      lastError: '官网内容超出单次发布上限，请先从官网撤下部分资讯',
      totalSuccessCount: 21,
      totalFailedCount: 3,
    },
    {
      name: '滤芯保养小知识',
      ...command('template-10'),
      runTime: '15:30',
      lastStatus: 'running',
      nextRunAt: store.now().toISOString(),
      totalSuccessCount: 17,
    },
    {
      name: '每日行业资讯',
      articleCount: 2,
      lastStatus: 'success',
      lastCreditCost: 20,
      lastCreditBalance: 1260,
      totalSuccessCount: 48,
    },
  ]
  for (const [index, own] of tasks.entries()) {
    const { name = '', articleCount = 1 } = own
    const task: ArticleTask = {
      ...NEVER_RUN,
      id: `website-task-${index + 1}`,
      ownerId,
      version: 1,
      name,
      sourceType: 'custom',
      commandTemplateId: '',
      promptText: `我是【示例净水】，我要用【家用净水器】生成【${articleCount}篇】文章，图片使用【不使用图片】，此次定时任务名为【${name}】`,
      customConfig: {
        brandText: '示例净水',
        keywordId: 'home-purifier',
        keywordText: '家用净水器',
      },
      frequency: 'daily',
      runTime: '09:00',
      weekdays: [1],
      monthDay: 1,
      articleCount,
      enabled: true,
      unitCost: 10,
      nextRunAt: '',
      ...own,
    }
    task.nextRunAt ||= nextRunOf(task, store.now())
    store.articleTasks.set(task.id, task)
  }
}

function seedPromotion(store: Store): void {
  const website = websiteOf(store, ownerId)
  const promotion = promotionOf(store, website)
  promotion.version = 3
  promotion.settings = {
    baiduSite: website.domain,
    baiduToken: 'demo-push-token',
    indexNowKey: '4f1c9a7e52b84d06',
    verificationFiles: [{ fileName: 'baidu_verify_demo.html', content: 'demo-verification' }],
    verificationMetaTags: ['<meta name="msvalidate.01" content="DEMO" />'],
    dnsTxtRecords: [{ host: '@', value: 'site-verification=demo', note: 'Bing' }],
  }
  promotion.pushed = new Set(publicUrls(website).slice(0, 9))
  const done = (kind: PromotionAction['kind'], days: number, message: string, details: object) => {
    const createdAt = daysAgo(store, days)
    const outcome = { status: 'succeeded', message, completedAt: createdAt, ...details }
    const basis = days > 7 ? 'earlier' : basisOf(website, promotion)
    promotion.actions.push({ requestId: `seeded-${kind}`, kind, createdAt, basis, outcome })
  }
  done('baidu', 9, '百度已接受 9 条链接', { urlCount: 9, acceptedCount: 9 })
  done('check', 2, '公开文件均可访问', { sitemapOk: true, robotsOk: true })
  done('readability', 1, '官网体检已完成', {
    readability: {
      reachability: { state: 'pass' },
      robots: { state: 'fail', blocked: ['Bytespider'] },
      sitemap: { state: 'pass' },
      llms: { state: 'unknown' },
      content: { state: 'fail', textChars: 246, threshold: 300 },
      jsonLd: { state: 'pass', count: 2 },
    },
  })
}

const VISITORS: Partial<Visit>[] = [
  { source_type: 'search', source_host: 'www.baidu.com' },
  { visitor_type: 'ai_crawler', ai_engine: '豆包' },
  {},
  { visitor_type: 'crawler' },
  { source_type: 'ai_referral', source_host: 'chat.deepseek.com' },
  { visitor_type: 'ai_crawler', ai_engine: 'DeepSeek' },
  { source_type: 'referral', source_host: 'www.zhihu.com' },
  { visitor_type: 'ai_crawler', ai_engine: '通义千问' },
]

const PAGES = [
  ['home', '/'],
  ['product', '/products/s600'],
  ['news', '/news'],
  ['page', '/pages/about'],
] as const

function seedVisits(store: Store): void {
  // Uneven, yet the same at every start: the earlier entries of a list come up more often.
  const pick = <T>(list: readonly T[], turn: number) =>
    list[Math.floor((turn % 1) ** 1.6 * list.length)]!
  for (let day = 0; day < 30; day += 1) {
    const count = 24 - Math.floor(day / 2) + ((day * 37) % 13) - (day % 7 === 2 ? 8 : 0)
    for (let visit = 0; visit < count; visit += 1) {
      const number = store.siteVisits.length
      const [page_type, path] = pick(PAGES, number * 0.414)
      store.siteVisits.push({
        ownerId,
        visitor: `visitor-${number % 311}`,
        created_at: minutesAgo(store, (day + (visit + 0.3) / count) * 1440),
        visitor_type: 'human',
        ai_engine: '',
        source_type: 'direct',
        source_host: '',
        page_type,
        path,
        ...pick(VISITORS, number * 0.618),
      })
    }
  }
}
