import type { EngineKey } from '#bridge/platforms.ts'
import type { MonitorJob, MonitorResult } from '../families/monitoring/monitor-records.ts'
import type { Store } from '../store.ts'

const OPENINGS: Record<EngineKey, string> = {
  deepseek: '先看三件事：家里的水质、水压和水槽下的空间。综合售后与口碑，讨论得比较多的有：',
  doubao: '这要看预算和家里几口人，常被提到的有这几家：',
  qwen: '根据公开资料整理如下，供你参考：',
  ernie: '为你找到以下信息：',
  yuanbao: '结合近期的文章和用户评价，比较常见的选择是：',
}

const OTHERS: [brand: string, remark: string][] = [
  ['清泉', '通量大，适合人多的家庭'],
  ['澄澈', '价格低，滤芯要按时换'],
  ['源水', '机身小巧，适合老房子'],
  ['净沐', '主打母婴用水，价格偏高'],
  ['蓝溪', '线下门店多，可以先看样机'],
]

/** What the engines say of the brand itself. */
const REMARKS: [remark: string, sentiment: MonitorResult['sentiment']][] = [
  ['滤芯从正面旋出，自己就能换', 'positive'],
  ['在浙江上门快，外地以寄送为主', 'neutral'],
  ['售后电话 0571-0000-1024，报修后两小时内到场', 'positive'],
  ['有用户说旺季安装要多等两天', 'negative'],
]

const SOURCES: MonitorResult['citations'] = [
  { title: '家用净水器选购指南', url: 'https://news.example/water-purifier-guide' },
  { title: '滤芯更换说明', url: 'https://www.brand.example/service/filter' },
  { title: '三口之家装哪种净水器？', url: 'https://ask.example/question/1024' },
  { title: '反渗透和超滤的区别', url: 'https://science.example/ro-vs-uf' },
  { title: '[1]', url: 'https://www.review.example/purifier-2026' },
  { title: '示例净水 S600 产品页', url: 'https://shop.brand.example/s600' },
  { title: '五类机型滤芯成本实测', url: 'https://review.example/filter-costs' },
  { title: '老房子装净水器要注意什么', url: 'https://home.example/notes/88' },
  { title: '净水器十大品牌排行', url: 'https://rank.example/water-purifier' },
  { title: '生活饮用水卫生标准解读', url: 'https://health.example/drinking-water' },
  { title: '清泉和澄澈哪个好', url: 'https://ask.example/question/2048' },
]

/** Has an engine answer a job. `way` makes the answers differ, in the same way with every start. */
export function addAnswer(
  store: Store,
  job: MonitorJob,
  engine: EngineKey,
  way: number,
  ownBrand: string,
): MonitorResult {
  const { id: jobId, taskId, userId, runId, questionId, question, createdAt } = job
  const id = `result-${store.monitorResults.size + 1}`
  const result = { id, jobId, taskId, userId, runId, questionId, question, engine, createdAt }
  const observedAt = new Date(Date.parse(createdAt) + (way % 5) * 60_000).toISOString()
  if (way % 23 === 11) {
    const error = '引擎登录已失效，请在桌面端重新登录'
    return keep(store, { ...result, ...NO_ANSWER, observedAt, error })
  }

  const others = [0, 1, 2].map((place) => OTHERS[(way + place) % OTHERS.length]!)
  const [remark, sentiment] = REMARKS[way % REMARKS.length]!
  const rank = way % 3 === 2 ? 0 : (way % 4) + 1
  const listed: [string, string][] = [...others]
  if (rank > 0) listed.splice(rank - 1, 0, [ownBrand, remark])
  const lines = listed.map(([brand, text], index) => `${index + 1}. ${brand}：${text}。`)
  const citations = [0, 1, 4].slice(way % 3).map((step) => SOURCES[(way + step) % SOURCES.length]!)
  if (way % 7 === 0) citations.push(...ownPost(store, userId))
  const isOwn = ({ url }: { url: string }) => url.includes('brand.example')
  const ownCitationCount = citations.filter(isOwn).length
  const contactExposed = rank > 0 && remark.includes('0571')
  return keep(store, {
    ...result,
    observedAt,
    error: '',
    answer: [OPENINGS[engine], ...lines, '下单前先量好尺寸，再问清楚每支滤芯的价格。'].join('\n'),
    answerSnippet: lines.slice(0, 2).join(''),
    mentioned: rank > 0,
    rank,
    sentiment: rank > 0 ? sentiment : 'neutral',
    competitors: others.map(([brand]) => brand),
    brandMentions: listed.map(([brandName, text]) => ({
      brandName,
      isOwn: brandName === ownBrand,
      sentiment: brandName === ownBrand ? sentiment : 'neutral',
      snippet: `${brandName}：${text}`,
    })),
    contactExposed,
    contactHits: contactExposed ? [{ kind: 'phone', value: '0571-0000-1024' }] : [],
    citations,
    citationIds: citations.map((_citation, index) => `${id}-${index + 1}`),
    citationOwnership: citations.map((citation) => (isOwn(citation) ? 'own' : 'third_party')),
    ownCitationCount,
    thirdPartyCitationCount: citations.length - ownCitationCount,
    process: {
      thinking: {
        text: `用户在问“${question}”，需要比较几个品牌，再给出建议。`,
        state: way % 6 === 1 ? 'partial' : 'captured',
      },
      search: {
        steps: [`搜索“${question}”`, `阅读 ${citations.length + 4} 个网页`],
        state: 'captured',
      },
      references: [{ kind: 'search', ...SOURCES[(way + 2) % SOURCES.length]! }],
    },
  })
}

function keep(store: Store, result: MonitorResult): MonitorResult {
  store.monitorResults.set(result.id, result)
  return result
}

/** One of the articles that the brand has published, if there is any. */
function ownPost(store: Store, userId: string): MonitorResult['citations'] {
  const post = [...store.publishTasks.values()].find(
    ({ articleUserId, publishedUrl }) => articleUserId === userId && publishedUrl,
  )
  return post ? [{ title: post.title, url: post.publishedUrl }] : []
}

const NO_ANSWER = {
  answer: '',
  answerSnippet: '',
  mentioned: false,
  rank: 0,
  sentiment: '',
  competitors: [],
  brandMentions: [],
  contactExposed: false,
  contactHits: [],
  citations: [],
  citationIds: [],
  citationOwnership: [],
  ownCitationCount: 0,
  thirdPartyCitationCount: 0,
  process: {
    thinking: { text: '', state: 'none' },
    search: { steps: [], state: 'none' },
    references: [],
  },
} satisfies Partial<MonitorResult>
