import { isEngineKey } from '#bridge/monitor-selection.ts'
import type { EngineAnswer } from '#bridge/monitor-snapshots.ts'
import { isRecord, isText } from '#bridge/shapes.ts'
import type { Store } from '../../store.ts'
import type { MonitorJob, MonitorResult } from './monitor-records.ts'

const NO_PROCESS = {
  thinking: { text: '', state: 'not-observed' },
  search: { steps: [], state: 'not-observed' },
  references: [],
}

/** An answer or an error, never both, and always with an address. */
export function isObservation(row: unknown): row is EngineAnswer {
  return (
    isRecord(row) &&
    isEngineKey(row.engine) &&
    row.source === 'desktop-engine' &&
    isText(row.engineUrl, 1, 4000) &&
    isText(row.observedAt, 1, 40) &&
    isText(row.answer, 0, 50_000) &&
    isText(row.error, 0, 500) &&
    (row.answer === '') !== (row.error === '') &&
    Array.isArray(row.citations) &&
    row.citations.every((citation) => isRecord(citation) && typeof citation.url === 'string') &&
    Array.isArray(row.competitors)
  )
}

/** Keeps what an engine said, with what can be told of the brand by looking for its name. */
export function saveObservation(
  store: Store,
  job: MonitorJob,
  runId: string,
  observation: EngineAnswer,
): void {
  const { engine, observedAt, error, answer, citations, competitors } = observation
  const { brandName = '', brandDomain = '' } = store.monitorTasks.get(job.taskId) ?? {}
  const id = `result-${runId}-${engine}`
  const named = [brandName, ...competitors]
    .filter((name) => name && answer.includes(name))
    .toSorted((a, b) => answer.indexOf(a) - answer.indexOf(b))
  const host = brandDomain.replace(/^(?:https?:\/\/)?(?:www\.)?/u, '').split('/')[0]
  const ownership = citations.map(({ url }) => (host && url.includes(host) ? 'own' : 'third_party'))
  const ownCitationCount = ownership.filter((owner) => owner === 'own').length
  const contactHits = findContacts(store, job, answer)
  store.monitorResults.set(id, {
    id,
    taskId: job.taskId,
    userId: job.userId,
    jobId: job.id,
    runId,
    questionId: job.questionId,
    question: job.question,
    engine,
    createdAt: store.monitorResults.get(id)?.createdAt ?? store.now().toISOString(),
    observedAt,
    error,
    answer,
    answerSnippet: answer.slice(0, 120),
    mentioned: named.includes(brandName),
    rank: named.indexOf(brandName) + 1,
    sentiment: error ? '' : 'neutral',
    competitors,
    brandMentions: named.map((name) => ({
      brandName: name,
      isOwn: name === brandName,
      sentiment: 'neutral',
      snippet: answer.slice(answer.indexOf(name)).slice(0, 60),
    })),
    contactExposed: contactHits.length > 0,
    contactHits,
    citations,
    citationIds: citations.map((_citation, index) => `${id}-${index + 1}`),
    citationOwnership: ownership,
    ownCitationCount,
    thirdPartyCitationCount: citations.length - ownCitationCount,
    process: observation.process ?? NO_PROCESS,
  })
}

function findContacts(store: Store, job: MonitorJob, answer: string): MonitorResult['contactHits'] {
  const facts = store.brandFacts.get(job.userId)
  return (['phone', 'wechat', 'website'] as const)
    .map((kind) => ({ kind, value: facts?.[kind] ?? '' }))
    .filter(({ value }) => value !== '' && answer.includes(value))
}
