import type { PlanConfig, PlanOperation } from '#bridge/publishing-plans.ts'
import type { PlatformKey } from '#bridge/platforms.ts'
import type { Article } from '../../../../service/families/content/articles.ts'
import { DAY_MS } from '../../core/beijing-time.ts'
import { startQueueHost, type QueueHost } from '../queue/testing.ts'
import { publishingScene } from '../testing.ts'

export const ENQUEUE = 'POST /api/desktop/publish-queue'

/** An enabled plan that is due, over a library of the articles "a0", "a1" … in the order of their age. */
export async function planScene(
  changes: Partial<PlanConfig> = {},
  { platforms = ['zhihu'] as PlatformKey[], articleCount = 3 } = {},
) {
  const scene = await publishingScene()
  const { store } = scene.service
  const model = [...store.articles.values()].find(
    ({ clientConfirmed, imageUrls }) => clientConfirmed && imageUrls.length > 0,
  )!
  store.articles.clear()
  const articles = Array.from({ length: articleCount }, (_, index): Article => {
    const createdAt = new Date(scene.now() - DAY_MS + index).toISOString()
    return { ...model, id: `a${index}`, title: `第 ${index} 篇`, createdAt }
  })
  for (const article of articles) store.articles.set(article.id, article)
  for (const platformKey of platforms) await scene.authorize(platformKey)

  const host = startQueueHost(scene)
  const ask = (request: PlanOperation) => host.plans.operation(host.context, request)
  const accountIds = platforms.map((platformKey) => `demo-row-${platformKey}`)
  const { groups, source } = await ask({ action: 'saveGroup', name: '全部账号', accountIds })
  const sourceReview = source.available ? source.sourceReview : ''
  const config: PlanConfig = {
    name: '每周更新',
    groupId: groups[0]!.id,
    firstAt: new Date(scene.now()).toISOString(),
    endsAt: new Date(scene.now() + 300 * DAY_MS).toISOString(),
    everyDays: 7,
    articlesPerRound: 1,
    maxRounds: 10,
    titleContains: '',
    declareAI: false,
    sohuDeclaration: '',
    ...changes,
  }
  /** The first plan as it is stored. Unlike "list" this looks nothing up. */
  const stored = async () => (await host.planStore.read(host.context)).plans[0]!
  const target = async () => {
    const { id, version } = await stored()
    return { id, version }
  }
  const act = async (action: 'enablePlan' | 'pausePlan' | 'deletePlan', more = {}) =>
    ask({ action, ...(await target()), ...more })
  await ask({ action: 'savePlan', config, sourceReview })
  await act('enablePlan')

  /** The plans' turn in an idle queue, a minute later. */
  const run = async ({ plans, context }: QueueHost = host) => {
    scene.advance(60_000)
    await plans.tick(context, { assertRunning() {}, imagePolicy: 'require-images' })
    return stored()
  }
  const tasks = () => [...store.publishTasks.values()]
  const { faults } = scene.service
  const form = { config, sourceReview }
  return { scene, host, store, faults, articles, form, ask, act, stored, target, run, tasks }
}
