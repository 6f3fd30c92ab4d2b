import { isText } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { found, isList, isName, readBody, Refusal, type ServiceEnv } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { workspaceOf, type Account } from '../accounts/accounts.ts'
import { readVideoDetails, videoRow, videosOf, type LibraryVideo } from '../media/videos.ts'
import { ownedBy } from '../website/website-records.ts'
import type { PlatformAccount } from './platform-accounts.ts'
import { newTask } from './publish-creation.ts'
import { qualificationWarnings } from './publish-preflight.ts'
import { assertValid } from './publish-selection.ts'
import { futureMoment, tasksBetween, type PublishTask } from './publish-tasks.ts'

type TaskWish = Pick<PublishTask, 'mode' | 'declareAI' | 'scheduledAt'>

/** Queues a video for an account, with the title, description and cover that it has here. */
export function addVideoTask(
  store: Store,
  video: LibraryVideo,
  account: PlatformAccount,
  { scheduledAt, ...options }: TaskWish,
): PublishTask {
  const { id, ownerId, title, url, mime, bytes, sha256, durationSec, width, height } = video
  const article = { id: `video:${id}`, ownerId, title: title.trim(), via: 'manual' } as const
  const noArticleOptions = { sohuDeclarations: new Map(), platformTitles: new Map() }
  const now = store.now().toISOString()
  const task: PublishTask = {
    ...newTask(account.ownerId, { article, account }, { ...options, ...noArticleOptions }),
    douyinMediaKind: 'video',
    scheduledAt,
    createdAt: now,
    updatedAt: now,
  }
  store.publishTasks.set(task.id, task)
  store.taskVideos.set(task.id, {
    version: 1,
    videoId: id,
    url,
    mime,
    bytes,
    sha256,
    durationSec,
    width,
    height,
    posterUrl: videoRow(store, video).posterUrl,
    caption: video.description.slice(0, 1000),
  })
  return task
}

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  app.get('/publishing/douyin-videos/context', (c) => {
    const account = caller(c, 'user', 'client')
    const ownerId = workspaceOf(account)
    return c.json({
      videos: videosOf(store, ownerId).map((video) => videoRow(store, video)),
      accounts: douyinAccounts(store, account).map(({ ownerId: clientAccountId, ...row }) => ({
        ...row,
        bound: row.status === 'active',
        clientAccountId,
        clientDisplayName: store.accounts.get(clientAccountId)?.displayName,
      })),
      tasks: [...store.publishTasks.values()].filter(
        (task) => task.articleId.startsWith('video:') && actsFor(store, account, task.userId),
      ),
      albumCategories: ownedBy(store.albumCategories, ownerId),
      albumImages: ownedBy(store.albumImages, ownerId).filter(({ url }) => !url.endsWith('.gif')),
      canUpload: true,
    })
  })

  app.post('/publishing/douyin-videos', async (c) => {
    const account = caller(c, 'user', 'client')
    const sent = await readBody(c)
    const { videoIds, platformAccountIds, declareAI, mode } = sent
    assertValid(isList(videoIds, isName, 1, 50) && isList(platformAccountIds, isName, 1, 50))
    assertValid(typeof declareAI === 'boolean' && (mode === 'queue' || mode === 'scheduled'))
    const scheduledAt = mode === 'queue' ? store.now().toISOString() : futureMoment(store, sent)
    const videos = videoIds.map((id) =>
      videoAsSent(store, workspaceOf(account), id, videoIds.length === 1 ? sent : {}),
    )
    const accounts = platformAccountIds.map((id) => {
      const chosen = douyinAccounts(store, account).find((one) => one.id === id)
      if (chosen?.status === 'active') return chosen
      throw new Refusal(409, '所选平台账号已解绑或失效', 'PLATFORM_ACCOUNT_UNAVAILABLE')
    })

    const items = videos.flatMap((video) =>
      accounts.flatMap((target) => {
        const earlier = tasksBetween(store, { id: `video:${video.id}` }, target)
        const isFree = earlier.every(({ status }) => status === 'failed' || status === 'cancelled')
        return isFree ? [addVideoTask(store, video, target, { mode, declareAI, scheduledAt })] : []
      }),
    )
    const skipped = videos.length * accounts.length - items.length
    const warnings = qualificationWarnings({ accounts })
    return c.json({ items, skipped, qualificationWarnings: warnings }, 201)
  })

  return app
}

/** A client acts for itself, a web account for all its clients. */
function actsFor(store: Store, account: Account, clientId: string): boolean {
  return clientId === account.id || store.accounts.get(clientId)?.webAccountId === account.id
}

function douyinAccounts(store: Store, account: Account): PlatformAccount[] {
  return [...store.platformAccounts.values()].filter(
    ({ platformKey, status, ownerId }) =>
      platformKey === 'douyin' && status !== 'unbound' && actsFor(store, account, ownerId),
  )
}

/** A single video goes out with what the user has made of its title, description and cover. */
function videoAsSent(store: Store, ownerId: string, id: string, sent: object): LibraryVideo {
  const video = found(store.videos.get(id), (one) => one.ownerId === ownerId)
  const details = readVideoDetails(store, ownerId, { ...videoRow(store, video), ...sent })
  if (!isText(details.title.trim(), 1, 30)) throw new Refusal(400, '抖音作品标题须为 1～30 个字符')
  return { ...video, ...details }
}
