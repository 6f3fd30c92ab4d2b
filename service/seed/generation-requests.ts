import { ARTICLE_GENERATION } from '../families/content/article-generation.ts'
import type { Store } from '../store.ts'
import { DEMO_IDS } from './accounts.ts'
import { daysAgo } from './time.ts'

/** Oldest first, with the number of articles that were ordered and those that came out. */
const REQUESTS: [planName: string, ordered: number, articleIds: string[]][] = [
  ['直饮机问答', 2, []],
  ['家用净水器系列', 3, ['article-2', 'article-3']],
  ['滤芯系列', 2, ['article-1', 'article-8']],
]

export function seedGenerationRequests(store: Store): void {
  for (const [index, [planName, total, results]] of REQUESTS.entries()) {
    const time = daysAgo(store, REQUESTS.length - index)
    const fellShort = results.length < total
    store.paidRequests.push({
      kind: ARTICLE_GENERATION,
      requestId: `generation-${index + 1}`,
      ownerId: DEMO_IDS.user,
      request: { mode: 'command', planName, articleCount: total, templateIds: ['template-1'] },
      unitCost: 10,
      total,
      results,
      createdAt: time,
      completedAt: time,
      error: fellShort ? '模型服务繁忙，未完成的文章没有扣费' : '',
      code: fellShort ? 'MODEL_BUSY' : '',
      perform: () => '',
    })
  }
}
