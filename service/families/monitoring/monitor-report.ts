import type { MonitorResult, MonitorTask } from './monitor-records.ts'
import type { Store } from '../../store.ts'

/** The answers of a task, and what they say together: over all time and in its latest run. */
export function monitorReport(store: Store, { id }: Pick<MonitorTask, 'id'>) {
  const results = [...store.monitorResults.values()]
    .filter(({ taskId }) => taskId === id)
    .toSorted((a, b) => b.observedAt.localeCompare(a.observedAt))
  const [newest] = results
  const latest = newest && {
    ...summarize(results.filter(({ runId }) => runId === newest.runId)),
    observedAt: newest.observedAt,
  }
  return { results, summary: summarize(results), latest }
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
