import type { MonitorResult, MonitorTask } from './monitor-records.ts'
import type { Store } from '../../store.ts'

/** The answers of a task, and what they say together: over all time and in its latest run. */
export function monitorReport(store: Store, task: Pick<MonitorTask, 'id'>) {
  const results = visibleResults(store, task)
  const [newest] = results
  const latest = newest && {
    ...summarize(results.filter(({ runId }) => runId === newest.runId)),
    observedAt: newest.observedAt,
  }
  return { results, summary: summarize(results), latest }
}

/** Newest first, without the answers and citations that the user has deleted. */
export function visibleResults(store: Store, { id }: Pick<MonitorTask, 'id'>) {
  const task = store.monitorTasks.get(id)
  const hidden = new Set(task && [...task.hiddenResultIds, ...task.hiddenCitationIds])
  const posts = [...store.publishTasks.values()].filter(
    ({ articleUserId, publishedUrl }) => articleUserId === task?.userId && publishedUrl,
  )
  const articles = new Map(
    posts.map(({ publishedUrl, articleId }) => [publishedUrl, { articleId }]),
  )

  const describe = (result: MonitorResult) => {
    const shown = <T>(list: T[]) =>
      list.filter((_, index) => !hidden.has(result.citationIds[index] ?? ''))
    const citations = shown(result.citations)
    const citationOwnership = shown(result.citationOwnership)
    const count = (kind: string) => citationOwnership.filter((one) => one === kind).length
    return {
      ...result,
      citations,
      citationIds: shown(result.citationIds),
      citationOwnership,
      citationAttribution: citations.map(({ url }) => articles.get(url) ?? null),
      ownCitationCount: count('own'),
      thirdPartyCitationCount: count('third_party'),
    }
  }
  return [...store.monitorResults.values()]
    .filter((result) => result.taskId === id && !hidden.has(result.id))
    .toSorted((a, b) => b.observedAt.localeCompare(a.observedAt))
    .map(describe)
}

function summarize(results: readonly MonitorResult[]) {
  const answers = results.filter(({ error }) => error === '')
  const count = (test: (result: MonitorResult) => boolean) => answers.filter(test).length
  const upTo = (place: number) => count(({ rank }) => rank > 0 && rank <= place)
  const mentionedCount = count(({ mentioned }) => mentioned)
  return {
    totalQuestions: results.length,
    mentionedCount,
    mentionRate: Math.round((mentionedCount / Math.max(1, answers.length)) * 100),
    top1Count: upTo(1),
    top3Count: upTo(3),
    top10Count: upTo(10),
    positiveCount: count(({ sentiment }) => sentiment === 'positive'),
    neutralCount: count(({ sentiment }) => sentiment === 'neutral'),
    negativeCount: count(({ sentiment }) => sentiment === 'negative'),
    competitorCount: new Set(answers.flatMap(({ competitors }) => competitors)).size,
    contactExposureCount: count(({ contactExposed }) => contactExposed),
    ownCitationTotal: answers.reduce((total, { ownCitationCount }) => total + ownCitationCount, 0),
  }
}
