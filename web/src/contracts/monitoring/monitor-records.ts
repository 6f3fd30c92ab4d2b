import { isRecord } from '#bridge/shapes.ts'
import { asObject, listFromReply, nameList, numberOr, readId, textOr } from '../readers.ts'

// The service promises no shape for these: a missing list is empty, and so is a missing text.

export type MonitorTask = ReturnType<typeof readMonitorTask>
/** One asking of one question on several engines. */
export type MonitorJob = ReturnType<typeof readMonitorJob>
/** What one engine answered in one run. */
export type MonitorResultRow = ReturnType<typeof readMonitorRow>
/** An answer with what it rests on, from a report or from a run on this computer. */
export type EngineAnswer = ReturnType<typeof readEngineAnswer>
export type Citation = ReturnType<typeof readCitation>
export type AnswerProcess = ReturnType<typeof readAnswerProcess>
export type Ownership = 'own' | 'third_party' | 'unknown'
/** What the user decided about an insight. */
export type OptimizationPlan = ReturnType<typeof readOptimizationPlan>

export function readMonitorTask(value: unknown) {
  const task = asObject(value)
  return {
    ...ids(task, ['id', 'userId']),
    ...texts(task, ['brandName', 'brandDomain']),
    version: numberOr(task.version, 1),
  }
}

export function readMonitorJob(value: unknown) {
  const job = asObject(value)
  return {
    ...ids(job, ['id', 'taskId', 'userId', 'questionId', 'keywordId', 'runId']),
    ...texts(job, ['question', 'keyword', 'status', 'createdAt', 'updatedAt']),
    progress: numberOr(job.progress, 0),
    engines: nameList(job.engines),
  }
}

export function readMonitorRow(value: unknown) {
  const row = asObject(value)
  return {
    ...ids(row, ['id', 'userId', 'taskId', 'jobId', 'runId', 'questionId']),
    ...texts(row, ['question', 'createdAt', 'observedAt', 'answerSnippet', 'sentiment']),
    ...readEngineAnswer(row),
    /** Among the brands that the answer lists; 0 when it has none. */
    rank: numberOr(row.rank, 0),
    position: readId(row.position),
    competitors: nameList(row.competitors),
    brandMentions: listFromReply(row.brandMentions).map(readBrandMention),
    contactExposed: row.contactExposed === true,
    contactHits: listFromReply(row.contactHits).map((hit) =>
      texts(asObject(hit), ['kind', 'value']),
    ),
    ownCitationCount: numberOr(row.ownCitationCount, 0),
    thirdPartyCitationCount: numberOr(row.thirdPartyCitationCount, 0),
    // These three run parallel to the citations, and may end before them.
    citationIds: listFromReply(row.citationIds).map(readId),
    citationOwnership: listFromReply(row.citationOwnership).map(readOwnership),
    citationAttribution: listFromReply(row.citationAttribution).map(readCitationAttribution),
  }
}

export function readEngineAnswer(value: unknown) {
  const answer = asObject(value)
  return {
    ...texts(answer, ['engine', 'answer', 'error']),
    /** Unknown where nobody has judged it. */
    mentioned: typeof answer.mentioned === 'boolean' ? answer.mentioned : undefined,
    citations: listFromReply(answer.citations).map(readCitation),
    process: readAnswerProcess(answer.process),
  }
}

export function readCitation(value: unknown) {
  return texts(asObject(value), ['title', 'url'])
}

/** Old records have none. */
function readAnswerProcess(value: unknown) {
  if (!isRecord(value)) return undefined
  const search = asObject(value.search)
  return {
    thinking: texts(asObject(value.thinking), ['text', 'state']),
    search: { steps: nameList(search.steps), state: textOr(search.state, '') },
    references: listFromReply(value.references).map((reference) =>
      texts(asObject(reference), ['kind', 'title', 'url']),
    ),
  }
}

/** The user's own published article that a citation leads to, if it is one. */
export function readCitationAttribution(value: unknown) {
  return isRecord(value) ? ids(value, ['articleId']) : undefined
}

function readOwnership(value: unknown): Ownership {
  return value === 'own' || value === 'third_party' ? value : 'unknown'
}

function readBrandMention(value: unknown) {
  const mention = asObject(value)
  return { ...texts(mention, ['brandName', 'sentiment', 'snippet']), isOwn: mention.isOwn === true }
}

export function readOptimizationPlan(value: unknown) {
  const plan = asObject(value)
  return {
    ...ids(plan, ['id', 'userId', 'taskId', 'questionId', 'keywordId', 'templateId']),
    ...texts(plan, ['question', 'brandName', 'decision']),
    sourceCurrent: plan.sourceCurrent === true,
  }
}

type Members = Record<string, unknown>

export function ids<Name extends string>(record: Members, names: readonly Name[]) {
  return Object.fromEntries(names.map((name) => [name, readId(record[name])])) as Record<
    Name,
    string
  >
}

export function texts<Name extends string>(record: Members, names: readonly Name[]) {
  const entries = names.map((name) => [name, textOr(record[name], '')])
  return Object.fromEntries(entries) as Record<Name, string>
}
