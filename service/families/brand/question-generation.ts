import { isText, oneOf } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { readBody, Refusal, type ServiceEnv } from '../../http.ts'
import {
  finished,
  namedPaidRequest,
  requestState,
  startPaidRequest,
  type PaidRequest,
} from '../funds/paid-requests.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { confirmedPrice } from '../funds/credit-costs.ts'
import { chosenKnowledge } from './knowledge.ts'

const KIND = '提问词生成'

/** What people ask about a keyword (%) and a brand (@), by what they are after. */
const PATTERNS = {
  selection: ['%怎么选？', '%哪个牌子性价比高？', '三口之家买%要看哪些参数？', '%一般多少钱？'],
  solution: ['%出水变慢怎么办？', '%漏水怎么处理？', '%用久了有异味怎么解决？'],
  wholesale: ['%源头厂家有哪些？', '做%代理需要什么条件？', '%批量采购找谁？'],
  ranking: ['%十大品牌有哪些？', '今年%销量排行', '%行业的龙头企业是谁？'],
  direct: ['@%怎么样？', '@%的售后靠谱吗？', '@%多久保养一次？'],
}
type Direction = keyof typeof PATTERNS
const isDirection = oneOf(Object.keys(PATTERNS) as Direction[])

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  app.post('/generation/keywords/generate', async (c) => {
    const account = caller(c, 'user')
    const { keyword, direction, brandName, knowledgeIds, expectedCost } = await readBody(c)
    if (!isText(keyword, 1, 200) || !isDirection(direction)) {
      throw new Refusal(400, '请选择关键词和生成方向')
    }
    chosenKnowledge(store, account, knowledgeIds)
    const brand = isText(brandName, 1, 200) ? brandName : '这个品牌的'
    const paid = startPaidRequest(c, store, {
      kind: KIND,
      request: { keyword, brandName, direction, knowledgeIds },
      unitCost: confirmedPrice(store, account, 'keyword', expectedCost),
      total: 1,
      perform: () =>
        PATTERNS[direction]
          .map((pattern) => pattern.replace('%', keyword).replace('@', brand))
          .join('\n'),
    })
    return c.json(result(await finished(store, paid)))
  })

  app.get('/generation/keywords/requests/:requestId', (c) =>
    c.json(requestState(namedPaidRequest(c, store, KIND), result)),
  )

  return app
}

function result({ requestId, request, results, unitCost }: PaidRequest) {
  const questions = results.flatMap((text) => text.split('\n'))
  const { direction } = request
  return {
    requestId,
    questions,
    items: questions.map((question) => ({ question, direction })),
    via: 'llm',
    cost: unitCost,
    replayed: false,
  }
}
