import { ENGINE_KEYS } from '../../bridge/platforms.ts'
import { createDemoService } from '../../service/app.ts'
import { pageCosts } from './console.ts'

const RECORDS = 20_000
const SOURCES = 2_000
const QUESTIONS = 300
const STATS = '/api/monitor/citation-source-stats'

/** The page of citation sources with 20,000 records, a quarter of them of one source. */
export function sourcesPageCosts() {
  const service = createDemoService()
  const reply = {
    summary: {},
    groups: [{ direction: 'selection', name: '选购类', items: manySources() }],
  }
  service.faults.add(`GET ${STATS}`, { kind: 'garbled', text: JSON.stringify(reply) }, Infinity)
  return pageCosts({
    service,
    path: '/citation-sources',
    request: STATS,
    row: '[aria-label^="选择来源"]',
    use: async (page) => {
      const click = (name: string) => page.getByRole('button', { name, exact: true }).click()
      await page.getByText('查看引用记录').first().click()
      await click('全选当前列表')
      await page.getByLabel('选择来源').first().click()
      await click('豆包')
      await click('全部引擎')
      await page.getByLabel('搜索引用源').pressSequentially('example/12', { delay: 150 })
      await click('清空搜索')
    },
  })
}

function manySources() {
  const sources = Array.from({ length: SOURCES }, (_, index) => ({
    id: `source-${index}`,
    title: `家用净水器选购指南，第 ${index} 篇`,
    url: `https://news.example/${index}`,
    records: [] as object[],
  }))
  for (let index = 0; index < RECORDS; index += 1) {
    const { title, url, records } = sources[index < RECORDS / 4 ? 0 : index % SOURCES]!
    records.push({
      id: `record-${index}`,
      engine: ENGINE_KEYS[index % ENGINE_KEYS.length],
      taskName: '示例净水',
      keyword: '家用净水器',
      questionId: `question-${index % QUESTIONS}`,
      question: `${index % QUESTIONS} 平方米的房子适合装哪种净水器？`,
      observedAt: new Date().toISOString(),
      title,
      url,
    })
  }
  return sources
}
