/*
 * Turns replies of the service into small counts for the onboarding checklist. One table maps the
 * fact keys of a role to paths, and a second one derives the counts for each key from the reply.
 * The loader joins the two: it requests a path once, runs the derivation of each key that needs
 * it, and reports each fact as soon as it is ready. A derivation throws on a reply it can't
 * accept, and the loader turns that into an error fact, so a bad reply is not mistaken for a count
 * of zero.
 */
import { isRecord, oneOf } from '#bridge/shapes.ts'
import { isNonEmptyString } from '../../api/replies.ts'
import { apiRequest } from '../../api/request.ts'
import { parseKnowledgeList } from '../../contracts/brand/knowledge.ts'
import { parseArticleList } from '../../contracts/content/article.ts'
import { parseCommandTemplates } from '../../contracts/content/command-template.ts'
import { parsePlatformAccounts } from '../../contracts/media/platform-account.ts'
import { asObject, ensure, isBoolean, listOf, nameList, text } from '../../contracts/readers.ts'
import { parseMonitorSettings } from '../../contracts/settings/key-settings.ts'

/** What the service's data says about one thing that the checklist asks for. */
export type GuideFact = ({ state: 'known' } & Counts) | { state: 'error' }
/**
 * Partial, because facts arrive one by one: a missing key has not been reported yet, which is
 * different from an error.
 */
export type GuideFacts = Partial<Record<GuideKey, GuideFact>>
export type GuideKey = keyof typeof DERIVATIONS

export interface Counts {
  count: number
  /**
   * What is left beside `count`; its meaning depends on the source, such as unconfirmed articles
   * or tasks still in flight.
   */
  secondary?: number
  /** How many need a look. */
  attention?: number
}

/**
 * The three evaluation keys share one path on purpose: the loader fetches it once and each key
 * counts other statuses in the same reply.
 */
const GUIDE_SOURCES = {
  user: {
    brand: '/settings/brand',
    questions: '/brand-keywords/questions',
    knowledge: '/settings/knowledge',
    images: '/album/list',
    commands: '/command/templates?summary=1',
    articles: '/generation/list?summary=1&view=catalog&page=1&pageSize=50',
    monitor: '/monitor',
    evaluations: '/brand-evaluations',
    evaluationRuns: '/brand-evaluations',
    evaluationReports: '/brand-evaluations',
  },
  client: {
    source: '/publishing/planning-context',
    accounts: '/platform-accounts',
    tasks: '/desktop/publish-tasks',
    monitorSource: '/desktop/monitor-settings',
  },
}

/**
 * An unknown role gets no sources, so nothing is requested for it.
 */
export function guideSourcesFor(role: string): Partial<Record<GuideKey, string>> {
  return role === 'user' || role === 'client' ? { ...GUIDE_SOURCES[role] } : {}
}

/** The checklist only looks: a refused read must not sign anybody out. */
export async function fetchGuideSource(path: string, signal: AbortSignal): Promise<unknown> {
  const paths = Object.values(GUIDE_SOURCES).flatMap((sources) => Object.values(sources))
  // The match is exact, query string included, so a changed path has to be changed in the table
  // above.
  ensure(paths.includes(path), 'Unknown guide source')
  return apiRequest(path, { signal, retainSession: true })
}

/** Reads every path once, all at the same time. Never fails: what can't be read is a fact too. */
export async function loadGuideFacts(
  role: string,
  userId: string,
  fetch: (path: string) => Promise<unknown>,
  onFact: (key: GuideKey, fact: GuideFact) => void,
  isCurrent: () => boolean,
): Promise<void> {
  if (!isCurrent()) return
  const sources = Object.entries(guideSourcesFor(role)) as [GuideKey, string][]
  const replies = new Map<string, Promise<unknown>>()
  const reads = sources.map(async ([key, path]) => {
    // No await comes before the promise is stored, so the next key with the same path finds it and
    // doesn't send a second request.
    const reply = replies.get(path) ?? fetch(path)
    replies.set(path, reply)
    let fact: GuideFact
    try {
      // Awaited inside the try, so a failed request and a refused reply both end as an error fact
      // for this key alone.
      fact = { state: 'known', ...DERIVATIONS[key](await reply, userId) }
    } catch {
      fact = { state: 'error' }
    }
    // Asked again after the wait, since the caller may have moved on meanwhile; a late fact is
    // then dropped.
    if (isCurrent()) onFact(key, fact)
  })
  await Promise.all(reads)
}

const MAX_ENTRIES = 50_000
const EVALUATION_STATUSES = ['queued', 'running', 'done', 'failed', 'cancelled']
const IN_FLIGHT = ['queued', 'running', 'submitting']
const STUCK = ['uncertain', 'failed']
const TASK_STATUSES = [...IN_FLIGHT, ...STUCK, 'published', 'cancelled']

const countEntries = (reply: unknown): Counts => ({ count: parseGuideList(reply).length })

/** Each throws when the reply isn't what it should be. */
const DERIVATIONS = {
  // Counts how many of the three fields are filled, from 0 to 3. A brand of another user is
  // refused.
  brand(reply, userId) {
    const { userId: owner, brandName, companyName, industry } = asObject(reply)
    const fields = [brandName, companyName, industry]
    ensure(owner === userId && listOf(text())(fields), 'Invalid brand')
    return { count: fields.filter(isNonEmptyString).length }
  },
  questions: countEntries,
  knowledge: (reply) => ({ count: parseKnowledgeList(reply).length }),
  images: countEntries,
  commands: (reply) => ({ count: parseCommandTemplates(reply).length }),
  articles: (reply) => split(parseArticleList(reply), (article) => article.clientConfirmed),
  monitor: countEntries,
  evaluations: (reply) => ({ count: evaluationsIn(reply, EVALUATION_STATUSES) }),
  // Failed runs are in both numbers: one done and one failed give a count of 2 and an attention of
  // 1.
  evaluationRuns: (reply) => ({
    count: evaluationsIn(reply, ['running', 'done', 'failed']),
    attention: evaluationsIn(reply, ['failed']),
  }),
  evaluationReports: (reply) => ({ count: evaluationsIn(reply, ['done']) }),
  source(reply, userId) {
    const { version, userId: owner, available } = asObject(reply)
    ensure(version === 1 && owner === userId && isBoolean(available), 'Invalid source')
    return { count: Number(available) }
  },
  accounts: (reply) => split(parsePlatformAccounts(reply), ({ status }) => status === 'active'),
  tasks(reply, userId) {
    const tasks = parseGuideList(asObject(reply).tasks)
    const own = tasks.filter((task) => task.userId === userId)
    // One comparison covers owner and status. With three tasks, one of them another user's, at
    // most two are counted, and 2 is not 3, so the whole reply is refused. Cancelled tasks pass
    // here but enter none of the counts below.
    ensure(countIn(own, TASK_STATUSES) === tasks.length, 'Invalid task owner or state')
    return {
      count: countIn(tasks, ['published']),
      secondary: countIn(tasks, IN_FLIGHT),
      attention: countIn(tasks, STUCK),
    }
  },
  monitorSource(reply) {
    const { configured, unavailable = false } = parseMonitorSettings(reply)
    // An unavailable source counts as 0 even when it is configured, and asks for attention
    // instead.
    return { count: Number(configured && !unavailable), attention: Number(unavailable) }
  },
} satisfies Record<string, (reply: unknown, userId: string) => Counts>

function parseGuideList(value: unknown): Record<string, unknown>[] {
  ensure(listOf(isRecord, MAX_ENTRIES)(value), 'Invalid guide list')
  // A repeated id makes the set smaller than the list, which would otherwise inflate the counts.
  const ids = new Set(nameList(value.map(({ id }) => id)))
  ensure(ids.size === value.length, 'Invalid guide identities')
  return value
}

function evaluationsIn(reply: unknown, statuses: readonly string[]): number {
  const all = parseGuideList(asObject(reply).evaluations)
  // Every entry must have a known status, even when the caller asks for one status only; otherwise
  // an unknown one would silently go uncounted.
  ensure(countIn(all, EVALUATION_STATUSES) === all.length, 'Invalid evaluation state')
  return countIn(all, statuses)
}

function countIn(entries: readonly Record<string, unknown>[], statuses: readonly string[]): number {
  return entries.filter(({ status }) => oneOf(statuses)(status)).length
}

/**
 * With five entries of which three match, `count` is 3 and `secondary` is 2.
 */
function split<T>(entries: readonly T[], counts: (entry: T) => boolean): Counts {
  const count = entries.filter(counts).length
  return { count, secondary: entries.length - count }
}
