import { Hono } from 'hono'
import { readBody, type ServiceContext, type ServiceEnv } from '../../http.ts'
import { assertPlanned, rememberRequest } from './publish-planning.ts'
import { freezeMaterials } from './publish-materials.ts'
import { assertReviewed, isOn, preflight, publishTimes } from './publish-preflight.ts'
import {
  assertValid,
  readSelection,
  type PublishOptions,
  type PublishSelection,
  type PublishTarget,
} from './publish-selection.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { changeTask, type PublishTask } from './publish-tasks.ts'

/** New tasks: users first see what the service finds about their selection, then create them. */
export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  app.post('/publishing/material-preflight', async (c) => {
    caller(c, 'client')
    const sent = await readBody(c)
    const mode = sent.mode === 'scheduled' ? 'scheduled' : 'queue'
    return c.json(await preflight(store, readSelection(c, store, sent, mode)))
  })

  const create = async (c: ServiceContext, mode: PublishSelection['mode']) => {
    const { id } = caller(c, 'client')
    const sent = await readBody(c)
    const selection = readSelection(c, store, sent, mode)
    const { targets, skipped, sohuDeclarations, replaced } = selection
    assertValid(
      targets.filter(isOn('sohu')).every(({ article }) => sohuDeclarations.has(article.id)),
    )
    await assertPlanned(c, store, selection, sent)
    const found = await preflight(store, selection)
    assertReviewed(selection, found, sent)

    const times = publishTimes(selection)
    const now = store.now().toISOString()
    const items = targets.map((target) => ({
      ...newTask(id, target, selection),
      scheduledAt: times.get(target.article.id) ?? now,
      createdAt: now,
      updatedAt: now,
    }))
    for (const task of items) {
      store.publishTasks.set(task.id, task)
      freezeMaterials(store, task, selection)
    }
    rememberRequest(c, store, items)
    if (replaced) changeTask(store, replaced, () => ({ status: 'cancelled' }))
    const { qualificationWarnings } = found
    return c.json({ items, skipped, qualificationWarnings }, 201)
  }
  app.post('/desktop/publish-queue', (c) => create(c, 'queue'))
  app.post('/publishing/schedule', (c) => create(c, 'scheduled'))

  return app
}

/** What a task takes from its article, or from its video. */
type Subject = Pick<PublishTarget['article'], 'id' | 'ownerId' | 'title' | 'via'>

/** A task that nobody has begun. */
export function newTask(
  userId: string,
  { article, account }: { article: Subject; account: PublishTarget['account'] },
  options: Omit<PublishOptions, 'ctripPublications'>,
): Omit<PublishTask, 'scheduledAt' | 'createdAt' | 'updatedAt'> {
  const { mode, imagePolicy } = options
  const { platformKey } = account
  const declareAI = options.declareAI || article.via === 'llm'
  return {
    id: crypto.randomUUID(),
    userId,
    articleUserId: article.ownerId,
    articleId: article.id,
    platformAccountId: account.id,
    platformKey,
    accountId: account.accountId,
    accountName: account.accountName,
    title: article.title,
    status: 'queued',
    progress: 0,
    attempt: 0,
    declareAI,
    cancelRequested: false,
    mode,
    finishedAt: '',
    error: '',
    publishedUrl: '',
    verification: '',
    imagePolicy,
    ...(platformKey === 'sohu' && {
      sohuDeclaration: declareAI ? 'ai' : options.sohuDeclarations.get(article.id),
    }),
    ...(platformKey === 'douyin' && {
      douyinMediaKind: 'image',
      douyinMusic: options.douyinMusic,
    }),
    ...(platformKey === 'xiaohongshu' && {
      title: (options.platformTitles.get(article.id)?.title ?? article.title).trim(),
      sourceTitle: article.title,
      publicationProtocol: 1,
    }),
  }
}
