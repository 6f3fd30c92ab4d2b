import { isRecord } from '#bridge/shapes.ts'
import {
  asCount,
  asFlag,
  asText,
  eachOf,
  lenient,
  lenientPart,
  type Read,
  type Readers,
} from '../lenient.ts'
import { isBoolean, listFromReply, nameList, numberOr, readId } from '../readers.ts'

// The service promises no shape for these: a missing list is empty, and so is a missing text.

export type Ownership = 'own' | 'third_party' | 'unknown'

export const asVersion = (value: unknown): number => numberOr(value, 1)

export const readMonitorTask = lenient({
  id: readId,
  userId: readId,
  brandName: asText,
  brandDomain: asText,
  version: asVersion,
})
export type MonitorTask = ReturnType<typeof readMonitorTask>

export const readMonitorJob = lenient({
  id: readId,
  taskId: readId,
  userId: readId,
  questionId: readId,
  keywordId: readId,
  runId: readId,
  question: asText,
  keyword: asText,
  status: asText,
  createdAt: asText,
  updatedAt: asText,
  progress: asCount,
  engines: nameList,
})
/** One asking of one question on several engines. */
export type MonitorJob = ReturnType<typeof readMonitorJob>

export const readCitation = lenient({ title: asText, url: asText })
export type Citation = ReturnType<typeof readCitation>

const readAnswerProcess = lenientPart({
  thinking: lenient({ text: asText, state: asText }),
  search: lenient({ steps: nameList, state: asText }),
  references: eachOf(lenient({ kind: asText, title: asText, url: asText })),
})
export type AnswerProcess = ReturnType<typeof readAnswerProcess>

export const ENGINE_ANSWER = {
  engine: asText,
  answer: asText,
  error: asText,
  /** Unknown where nobody has judged it. */
  mentioned: (value: unknown) => (isBoolean(value) ? value : undefined),
  citations: eachOf(readCitation),
  /** Old records have none. */
  process: readAnswerProcess,
}
export const readEngineAnswer = lenient(ENGINE_ANSWER)
/** An answer with what it rests on, from a report or from a run on this computer. */
export type EngineAnswer = ReturnType<typeof readEngineAnswer>

/** The user's own published article that a citation leads to, if it is one. */
export const readCitationAttribution = lenientPart({ articleId: readId })

export const readMonitorRow = lenient({
  id: readId,
  userId: readId,
  taskId: readId,
  jobId: readId,
  runId: readId,
  questionId: readId,
  question: asText,
  createdAt: asText,
  observedAt: asText,
  answerSnippet: asText,
  sentiment: asText,
  ...ENGINE_ANSWER,
  /** Among the brands that the answer lists; 0 when it has none. */
  rank: asCount,
  position: readId,
  competitors: nameList,
  brandMentions: eachOf(
    lenient({ brandName: asText, sentiment: asText, snippet: asText, isOwn: asFlag }),
  ),
  contactExposed: asFlag,
  contactHits: eachOf(lenient({ kind: asText, value: asText })),
  ownCitationCount: asCount,
  thirdPartyCitationCount: asCount,
  // These three run parallel to the citations, and may end before them.
  citationIds: eachOf(readId),
  citationOwnership: eachOf(readOwnership),
  citationAttribution: eachOf(readCitationAttribution),
})
/** What one engine answered in one run. */
export type MonitorResultRow = ReturnType<typeof readMonitorRow>

export const OPTIMIZATION_PLAN = {
  id: readId,
  userId: readId,
  taskId: readId,
  questionId: readId,
  keywordId: readId,
  templateId: readId,
  question: asText,
  brandName: asText,
  decision: asText,
  sourceCurrent: asFlag,
}
export const readOptimizationPlan = lenient(OPTIMIZATION_PLAN)
/** What the user decided about an insight. */
export type OptimizationPlan = ReturnType<typeof readOptimizationPlan>

function readOwnership(value: unknown): Ownership {
  return value === 'own' || value === 'third_party' ? value : 'unknown'
}

export function recordsOf(list: unknown): Record<string, unknown>[] {
  return listFromReply(list).filter(isRecord)
}

/** The rows of a list, also of one that the reply wraps. */
export function eachRecord<R extends Readers>(readers: R): (value: unknown) => Read<R>[] {
  const read = lenient(readers)
  return (value) => recordsOf(value).map(read)
}
