import type { PlatformKey } from '#bridge/platforms.ts'
import { beijingDay, fromBeijing } from '../support/beijing-time.ts'
import { articlesOf } from '../families/content/articles.ts'
import type { PlatformAccount } from '../families/publishing/platform-accounts.ts'
import { newTask } from '../families/publishing/publish-creation.ts'
import { freezeMaterials } from '../families/publishing/publish-materials.ts'
import { tasksBetween, type PublishTask } from '../families/publishing/publish-tasks.ts'
import type { PublishTarget } from '../families/publishing/publish-selection.ts'
import { planRechecks, withSummary, type Recheck } from '../families/publishing/rechecks.ts'
import type { Store } from '../store.ts'
import { DEMO_IDS } from './accounts.ts'
import { daysAgo, minutesAgo } from './time.ts'

const HOUR = 60
const DAY = 24 * HOUR
const POSTS_PER_ACCOUNT = 6

type State = Partial<PublishTask>

const begun = { attempt: 1, progress: 40 }
const byHand = (result: 'published' | 'reviewing' | 'not-published', confirmedAt: string) => ({
  result,
  confirmedAt,
  confirmedBy: DEMO_IDS.client,
})
const released = (time: string, deletedAt: string): State => ({
  status: 'cancelled',
  finishedAt: time,
  manualResult: {
    ...byHand('not-published', time),
    disposition: { version: 1, releasedAt: time, deletedAt },
  },
})

const failed = (time: string): State => ({ ...begun, status: 'failed', finishedAt: time })
const uncertain = (time: string): State => ({
  ...begun,
  status: 'uncertain',
  progress: 90,
  finishedAt: time,
})

/** How a task stands that last moved at a time. */
const STATES = {
  queued: () => ({}),
  running: () => ({ ...begun, status: 'running' }),
  submitting: () => ({ ...begun, status: 'submitting', progress: 85 }),
  failed,
  uncertain,
  reviewing: (time) => ({ ...uncertain(time), manualResult: byHand('reviewing', time) }),
  cancelled: (time) => ({ status: 'cancelled', finishedAt: time }),
  released: (time) => released(time, ''),
  deleted: (time) => released(time, time),
  'failed and archived': (time) => ({ ...failed(time), archivedAt: time }),
  'uncertain and archived': (time) => ({ ...uncertain(time), archivedAt: time }),
  'published by hand': (time) => ({
    attempt: 1,
    status: 'published',
    progress: 100,
    finishedAt: time,
    verification: 'user-confirmed',
    manualResult: byHand('published', time),
  }),
} satisfies Record<string, (time: string) => State>

/** What still waits, went wrong or was settled by hand. */
const OPEN: [PlatformKey, minutesAgo: number, keyof typeof STATES, error?: string][] = [
  ['toutiao', 3, 'queued'],
  ['ctrip', 4, 'queued'],
  ['wechat_mp', 5, 'queued'],
  // Its account has lost its login.
  ['csdn', 30, 'queued'],
  ['xiaohongshu', 1, 'running'],
  ['baijiahao', 1, 'submitting'],
  ['sohu', 70, 'failed', '账号尚未实名认证（平台提交：SH_REALNAME_REQUIRED）'],
  ['csdn', 26 * HOUR, 'failed', '平台登录已失效（平台登录：CSDN_LOGIN_REQUIRED）'],
  ['bilibili', 2 * DAY, 'failed', '今日投稿额度已用完（BL_DAILY_QUOTA_EXCEEDED）'],
  ['dayu', 3 * DAY, 'failed', '网络中断，文章没有提交'],
  ['zhihu', 5 * HOUR, 'uncertain', '公开链接待核验（ZH_RESULT_LINK_PENDING）'],
  ['netease', 7 * HOUR, 'uncertain', '平台正在审核（NE_REVIEW_PENDING）'],
  ['douyin', 9 * HOUR, 'uncertain', '点击发布后没有等到平台回应'],
  ['toutiao', 2 * DAY, 'reviewing'],
  ['ctrip', 4 * DAY, 'cancelled'],
  ['bilibili', 8 * DAY, 'released'],
  ['sohu', 9 * DAY, 'deleted'],
  ['netease', 12 * DAY, 'failed and archived', '配图上传失败（上传配图：NE_IMAGE_UPLOAD_FAILED）'],
  ['douyin', 15 * DAY, 'uncertain and archived', '页面在提交后关闭'],
  ['xiaohongshu', 11 * DAY, 'published by hand'],
]

/** One post a day for the coming week. */
const WEEK: PlatformKey[] = [
  'zhihu',
  'baijiahao',
  'wechat_mp',
  'toutiao',
  'xiaohongshu',
  'netease',
  'bilibili',
]

export function seedPublishTasks(store: Store): void {
  // Longer titles don't fit everywhere.
  const articles = articlesOf(store, DEMO_IDS.user).filter(
    ({ clientConfirmed, title }) => clientConfirmed && title.length <= 20,
  )
  /** Sends the newest article that the account hasn't had, as of that time. */
  const add = (account: PlatformAccount, time: string, state: State) => {
    const article = articles.find(
      (candidate) =>
        candidate.createdAt < time && tasksBetween(store, candidate, account).length === 0,
    )!
    return addTask(store, { article, account }, time, state)
  }
  const accounts = [...store.platformAccounts.values()]
  const accountOn = (platform: PlatformKey) =>
    accounts.find(({ platformKey }) => platformKey === platform)!

  for (const [index, account] of accounts.entries()) {
    if (!account.lastPublished) continue
    const last = Date.parse(account.lastPublished)
    for (let post = 0; post < POSTS_PER_ACCOUNT; post += 1) {
      const days = post * (4 + (index % 3))
      const time = new Date(last - days * DAY * 60_000).toISOString()
      const task = add(account, time, { mode: post % 3 === 1 ? 'scheduled' : 'queue' })
      Object.assign(task, publishedState(store, task, time))
    }
  }
  for (const [platform, minutes, state, error = ''] of OPEN) {
    const time = minutesAgo(store, minutes)
    add(accountOn(platform), time, { ...STATES[state](time), error })
  }
  for (const [index, platform] of WEEK.entries()) {
    const moment = fromBeijing(beijingDay(store.now(), index + 1), index % 2 ? '14:00' : '09:30')
    add(accountOn(platform), daysAgo(store, 1), {
      mode: 'scheduled',
      scheduledAt: moment!.toISOString(),
    })
  }
}

function addTask(store: Store, target: PublishTarget, time: string, state: State): PublishTask {
  const options = {
    mode: 'queue',
    declareAI: false,
    imagePolicy: 'require-images',
    sohuDeclarations: new Map(),
    ctripPublications: new Map([
      [target.article.id, { capturedOn: beijingDay(new Date(time), -1) }],
    ]),
    platformTitles: new Map(),
  } as const
  const task: PublishTask = {
    ...newTask(DEMO_IDS.client, target, options),
    id: `task-${store.publishTasks.size + 1}`,
    scheduledAt: time,
    createdAt: time,
    updatedAt: time,
    ...state,
  }
  if (task.attempt > 0) task.loginDeviceId = target.account.deviceId
  store.publishTasks.set(task.id, task)
  freezeMaterials(store, task, options)
  return task
}

function publishedState(store: Store, task: PublishTask, time: string): State {
  return {
    status: 'published',
    progress: 100,
    attempt: 1,
    finishedAt: time,
    verification: 'client-reported',
    publishedUrl: `https://${task.platformKey.replace('_', '-')}.example/p/${task.id}`,
    ...pastRechecks(store, task, time),
  }
}

/** Nearly all posts are still there. */
function pastRechecks(store: Store, task: PublishTask, publishedAt: string) {
  const number = store.publishTasks.size
  const finding: Partial<Recheck> =
    number % 9 === 4
      ? { state: 'gone', detail: 'platform-removed' }
      : { state: 'alive', detail: 'verified' }
  const rechecks = planRechecks(task, publishedAt).rechecks.map((recheck): Recheck => {
    const isDue = Date.parse(recheck.plannedAt) <= store.now().getTime()
    if (!isDue) return recheck
    return { ...recheck, ...finding, status: 'completed', executedAt: recheck.plannedAt }
  })
  const [first] = rechecks
  // Now and then the service has looked as well, and the platform has not let it in.
  if (first?.status === 'completed' && number % 5 === 2) {
    rechecks.push({
      ...first,
      id: crypto.randomUUID(),
      channel: 'server-fetch',
      state: 'unknown',
      detail: 'http-403',
    })
  }
  return withSummary(rechecks)
}
