import { newEvaluation, type BrandEvaluation } from '../families/monitoring/brand-evaluations.ts'
import { monitorJobsOf } from '../families/monitoring/monitor-records.ts'
import type { Store } from '../store.ts'
import { DEMO_IDS } from './accounts.ts'
import { addAnswer } from './engine-answers.ts'
import { minutesAgo } from './time.ts'

const BRAND = '示例净水'

interface Seed extends Pick<BrandEvaluation, 'id' | 'product' | 'status'> {
  competitors?: string[]
  isFree?: boolean
  minutes: number
  /** How many of its questions have been answered. */
  answered?: number
}

const ENDED: Seed[] = [
  {
    id: 'evaluation-1',
    product: '家用净水器',
    competitors: ['清泉', '澄澈'],
    status: 'done',
    isFree: true,
    minutes: 28_800,
    answered: 12,
  },
  { id: 'evaluation-2', product: '商用直饮机', status: 'cancelled', minutes: 10_080 },
  { id: 'evaluation-5', product: '全屋净水', status: 'failed', minutes: 14_400 },
  { id: 'evaluation-6', product: '厨下净水器', status: 'done', minutes: 7_200, answered: 9 },
]

const OPEN: Seed[] = [
  { id: 'evaluation-3', product: '商用直饮机', status: 'queued', minutes: 2_880 },
  {
    id: 'evaluation-4',
    product: '家用净水器',
    competitors: ['清泉'],
    status: 'running',
    minutes: 95,
    answered: 5,
  },
  { id: 'evaluation-7', product: '净水器滤芯', status: 'queued', minutes: 12 },
]

export function seedEndedEvaluations(store: Store): void {
  for (const seed of ENDED) addEvaluation(store, seed)
}

/**
 * For tests and pictures. The demo has none: a client begins their questions by itself as soon as
 * an engine is signed in, and would open window after window over its new user.
 */
export function seedOpenEvaluations({ store }: { store: Store }): void {
  for (const seed of OPEN) addEvaluation(store, seed)
}

function addEvaluation(store: Store, { minutes, answered = 0, ...seed }: Seed): void {
  const time = minutesAgo(store, minutes)
  const times = { createdAt: time, updatedAt: time }
  const { taskId, engines, status } = newEvaluation(
    store,
    DEMO_IDS.user,
    {
      brandName: BRAND,
      companyName: '示例净水科技有限公司',
      competitors: [],
      engines: ['deepseek', 'doubao', 'qwen'],
      ...times,
      ...seed,
    },
    3,
  )
  for (const [place, job] of monitorJobsOf(store, taskId).entries()) {
    Object.assign(job, times)
    if (status === 'cancelled' || status === 'failed') job.status = status
    if (place >= answered) continue
    Object.assign(job, { status: 'done', progress: 100 })
    for (const [way, engine] of engines.entries()) {
      const result = addAnswer(store, job, engine, place * 5 + way, BRAND)
      // Something for the fact check to find.
      if (place === 9 && way === 1) result.answer += '\n示例净化的客服电话是 0571-0000-2048。'
    }
  }
}
