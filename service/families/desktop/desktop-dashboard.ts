import { PLATFORM_KEYS, type PlatformKey } from '#bridge/platforms.ts'
import { Hono } from 'hono'
import { beijingDay, lastDays } from '../../support/beijing-time.ts'
import type { ServiceEnv } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { articlesOf } from '../content/articles.ts'
import { articleOwner } from './desktop-sources.ts'
import { publishTasksOf, type PublishTask } from '../publishing/publish-tasks.ts'

const TREND_DAYS = 14

const PLATFORM_NAMES: Record<PlatformKey, string> = {
  baijiahao: '百家号',
  toutiao: '今日头条',
  dayu: '大鱼号',
  wechat_mp: '微信公众号',
  sohu: '搜狐号',
  zhihu: '知乎',
  bilibili: 'B站专栏',
  netease: '网易号',
  xiaohongshu: '小红书',
  ctrip: '携程',
  csdn: 'CSDN',
  douyin: '抖音',
}

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  app.get('/desktop/dashboard', (c) => {
    const client = caller(c, 'client')
    const tasks = publishTasksOf(store, client)
    const accounts = [...store.platformAccounts.values()].filter(
      ({ ownerId, status }) => ownerId === client.id && status === 'active',
    )
    const articles = articlesOf(store, articleOwner(c, store)).filter((one) => one.clientConfirmed)
    const published = new Set(tasks.filter(isPublished).map(({ articleId }) => articleId))
    const scheduled = tasks.filter((task) => task.mode === 'scheduled' && task.status === 'queued')
    const days = lastDays(store.now(), TREND_DAYS)
    return c.json({
      stats: {
        platformCount: new Set(accounts.map(({ platformKey }) => platformKey)).size,
        accountCount: accounts.length,
        successCount: tasks.filter(isPublished).length,
        failedCount: tasks.filter(isStuck).length,
        availableArticles: articles.filter(({ id }) => !published.has(id)).length,
        scheduledArticles: new Set(scheduled.map(({ articleId }) => articleId)).size,
        publishedArticles: published.size,
      },
      trend: days.map((date) => {
        const ended = tasks.filter(
          (task) => task.finishedAt && beijingDay(task.finishedAt) === date,
        )
        return {
          date,
          success: ended.filter(isPublished).length,
          failed: ended.filter(isStuck).length,
        }
      }),
      platformStats: PLATFORM_KEYS.flatMap((platformKey) => {
        const own = tasks.filter((task) => task.platformKey === platformKey)
        const successCount = own.filter(isPublished).length
        const failedCount = own.filter(isStuck).length
        const platformName = PLATFORM_NAMES[platformKey]
        return own.length > 0 ? [{ platformKey, platformName, successCount, failedCount }] : []
      }),
    })
  })

  return app
}

const isPublished = ({ status }: PublishTask) => status === 'published'
const isStuck = ({ status, archivedAt }: PublishTask) =>
  !archivedAt && (status === 'failed' || status === 'uncertain')
