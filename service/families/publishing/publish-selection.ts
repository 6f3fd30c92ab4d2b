import { isPublishId } from '#bridge/identifiers.ts'
import { isRecord, isText, isWhole, oneOf } from '#bridge/shapes.ts'
import { articlesOf, type Article } from '../content/articles.ts'
import { articleOwner } from '../desktop/desktop-sources.ts'
import type { PlatformAccount } from './platform-accounts.ts'
import { futureMoment, tasksBetween, type PublishTask } from './publish-tasks.ts'
import { Refusal, type ServiceContext } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'

/** What users settle about a publication. Options of single articles are kept by article. */
export interface PublishOptions {
  mode: 'queue' | 'scheduled'
  declareAI: boolean
  imagePolicy?: 'require-images' | 'text-only'
  douyinMusic?: { mode: string; keyword?: string }
  sohuDeclarations: Map<string, string>
  ctripPublications: Map<string, CtripPublication>
  platformTitles: Map<string, PlatformTitle>
}

/** Articles and accounts for which a client wants tasks. */
export interface PublishSelection extends PublishOptions {
  articles: Article[]
  accounts: PlatformAccount[]
  /** Pairs that have no task yet. The others are skipped. */
  targets: PublishTarget[]
  skipped: number
  /** The failed task in whose place a new one is made. */
  replaced?: PublishTask
  startAt: string
  cadence?: { everyDays: number; articlesPerRound: number }
}

export interface PublishTarget {
  article: Article
  account: PlatformAccount
}

interface CtripPublication {
  capturedOn: string
  place?: { name: string; address: string }
}

interface PlatformTitle {
  title: string
  sourceContentHash: string
}

const isImagePolicy = oneOf([undefined, 'require-images', 'text-only'])
const isDeclaration = oneOf(['none', 'fiction', 'ai', 'marketing', 'reprint', 'opinion'])
const isMusicMode = oneOf(['recommended', 'search'])

export function readSelection(
  c: ServiceContext,
  store: Store,
  sent: Record<string, unknown>,
  mode: PublishSelection['mode'],
): PublishSelection {
  const { declareAI, imagePolicy } = sent
  assertValid(typeof declareAI === 'boolean' && isImagePolicy(imagePolicy))
  const articles = selectArticles(c, store, readIds(sent.contentIds))
  const accounts = selectAccounts(c, store, readIds(sent.platformAccounts))
  assertValid(articles.length * accounts.length <= 100)
  const replaced = readReplaced(c, store, sent.replacesTaskId)
  const pairs = articles.flatMap((article) => accounts.map((account) => ({ article, account })))
  const isPlanned = sent.sourceReview !== undefined
  const givesWay = (task: PublishTask) =>
    (replaced && isOver(task)) || (isPlanned && lostLogin(task))
  const targets = pairs.filter(({ article, account }) =>
    tasksBetween(store, article, account).every(givesWay),
  )
  return {
    articles,
    accounts,
    targets,
    skipped: pairs.length - targets.length,
    declareAI,
    imagePolicy,
    douyinMusic: readMusic(sent.douyinMusic),
    sohuDeclarations: byArticle(sent.sohuDeclarations, ({ declaration }) => {
      assertValid(isDeclaration(declaration))
      return declaration
    }),
    ctripPublications: byArticle(sent.ctripPublications, readCtripPublication),
    platformTitles: byArticle(sent.platformTitles, ({ title, sourceContentHash }) => {
      assertValid(isText(title, 0, 200) && isText(sourceContentHash, 64, 64))
      return { title, sourceContentHash }
    }),
    replaced,
    mode,
    startAt: mode === 'scheduled' ? futureMoment(store, sent) : store.now().toISOString(),
    cadence: readCadence(sent.cadence),
  }
}

export function assertValid(ok: boolean): asserts ok {
  if (!ok) throw new Refusal(400, '发布请求无效，请重新选择文章和账号', 'INVALID_PUBLISH_REQUEST')
}

const isOver = ({ status }: PublishTask) => status === 'failed' || status === 'cancelled'

/** A plan may give an article again whose task failed for want of a login. */
function lostLogin({ status, error }: PublishTask): boolean {
  return status === 'failed' && /(?:_LOGIN_REQUIRED|CREDENTIAL_MISSING)）$/u.test(error)
}

function selectArticles(c: ServiceContext, store: Store, ids: string[]): Article[] {
  const offered = articlesOf(store, articleOwner(c, store)).filter((one) => one.clientConfirmed)
  return ids.map((id) => {
    const article = offered.find((one) => one.id === id)
    if (article) return article
    throw new Refusal(409, '所选文章已变化或撤回同步，请重新同步', 'ARTICLE_SOURCE_CHANGED')
  })
}

function selectAccounts(c: ServiceContext, store: Store, ids: string[]): PlatformAccount[] {
  return ids.map((id) => {
    const account = store.platformAccounts.get(id)
    if (account?.ownerId === caller(c, 'client').id && account.status === 'active') return account
    throw new Refusal(409, '所选平台账号已解绑或失效', 'PLATFORM_ACCOUNT_UNAVAILABLE')
  })
}

function readReplaced(c: ServiceContext, store: Store, id: unknown): PublishTask | undefined {
  if (id === undefined) return undefined
  const task = store.publishTasks.get(String(id))
  assertValid(task?.userId === caller(c).id && isOver(task))
  return task
}

function readIds(value: unknown): string[] {
  assertValid(Array.isArray(value) && isWhole(value.length, 1, 50) && value.every(isPublishId))
  assertValid(new Set(value).size === value.length)
  return value
}

function byArticle<T>(list: unknown, read: (entry: Record<string, unknown>) => T): Map<string, T> {
  const entries: unknown = list ?? []
  assertValid(Array.isArray(entries) && entries.length <= 50 && entries.every(isRecord))
  return new Map(entries.map((entry) => [String(entry.articleId), read(entry)]))
}

function readCtripPublication({ capturedOn, location }: Record<string, unknown>) {
  const publication: CtripPublication = { capturedOn: String(capturedOn ?? '') }
  if (location === undefined) return publication
  assertValid(
    isRecord(location) && isText(location.name, 1, 200) && isText(location.address, 1, 500),
  )
  return { ...publication, place: { name: location.name, address: location.address } }
}

function readMusic(music: unknown): PublishSelection['douyinMusic'] {
  if (music === undefined) return undefined
  assertValid(isRecord(music) && isMusicMode(music.mode))
  if (music.mode === 'recommended') return { mode: music.mode }
  assertValid(isText(music.keyword, 1, 40))
  return { mode: music.mode, keyword: music.keyword }
}

function readCadence(cadence: unknown): PublishSelection['cadence'] {
  if (cadence === undefined) return undefined
  assertValid(isRecord(cadence))
  const { everyDays, articlesPerRound } = cadence
  assertValid(isWhole(everyDays, 1, 90) && isWhole(articlesPerRound, 1, 50))
  return { everyDays, articlesPerRound }
}
