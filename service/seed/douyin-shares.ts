import type { DouyinShare } from '../families/publishing/douyin-shares.ts'
import type { Store } from '../store.ts'
import { minutesAgo } from './time.ts'

const WORK_ID = 'work-5'

/** Oldest first. The code that is still pending has long expired. */
const SHARES: [DouyinShare['status'], DouyinShare['verification'], minutes: number][] = [
  ['pending', '', 14_400],
  ['cancelled', '', 11_500],
  ['published', 'user-confirmed', 8_600],
  ['published', 'webhook', 2_900],
]

/** One image-text work has been sent to Douyin by its code a few times. */
export function seedDouyinShares(store: Store): void {
  const work = store.paidRequests.find(({ requestId }) => requestId === WORK_ID)!
  for (const [status, verification, minutes] of SHARES) {
    const id = crypto.randomUUID()
    const updatedAt = minutesAgo(store, minutes - 3)
    store.douyinShares.set(id, {
      id,
      ownerId: work.ownerId,
      workId: WORK_ID,
      requestId: crypto.randomUUID(),
      title: '换芯只要三步',
      hashtags: ['净水器', '滤芯'],
      imageIds: work.results,
      status,
      verification,
      createdAt: minutesAgo(store, minutes),
      expiresAt: minutesAgo(store, minutes - 30),
      publishedAt: status === 'published' ? updatedAt : null,
      updatedAt,
    })
  }
}
