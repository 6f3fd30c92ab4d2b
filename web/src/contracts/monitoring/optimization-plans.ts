import { isRecord } from '#bridge/shapes.ts'
import { asCount, asFlag, asText, eachOf, lenient, lenientPart, numberOrNull } from '../lenient.ts'
import { asObject, listFromReply, nameList, readId } from '../readers.ts'
import { asVersion, eachRecord, ENGINE_ANSWER, OPTIMIZATION_PLAN } from './monitor-records.ts'

const KEPT_ANSWER = { ...ENGINE_ANSWER, observedAt: asText }
const readKeptAnswer = lenient(KEPT_ANSWER)
/** An answer that a plan or a retest has kept. */
export type KeptAnswer = ReturnType<typeof readKeptAnswer>

const readPublicationMembers = lenient({
  platform: asText,
  status: asText,
  verification: asText,
  url: asText,
})

export function readPublication(value: unknown) {
  const { manualResult } = asObject(value)
  // A publishing task holds the person's finding in a record; a receipt may hold the bare word.
  const finding = isRecord(manualResult) ? manualResult.result : manualResult
  return { ...readPublicationMembers(value), isReviewing: finding === 'reviewing' }
}
export type Publication = ReturnType<typeof readPublication>

const readSavedPlan = lenient({
  ...OPTIMIZATION_PLAN,
  jobId: readId,
  engine: asText,
  createdAt: asText,
  version: asVersion,
  evidence: eachOf(readKeptAnswer),
  hiddenEvidenceCount: asCount,
  template: lenientPart({ name: asText, available: asFlag, knowledgeIds: listFromReply }),
  generations: eachRecord({ createdAt: asText, status: asText, articleCount: asCount }),
  articles: eachRecord({ title: asText, available: asFlag }),
  publications: eachOf(readPublication),
})
/** A plan with the evidence that it rested on, and all that has been done about it. */
export type SavedPlan = ReturnType<typeof readSavedPlan>

export function readSavedPlans(reply: unknown): SavedPlan[] {
  return eachOf(readSavedPlan)(reply)
}

/** Without a sample the rates are null, which is not 0 %. */
export const readRetestMetrics = lenient({
  expected: asCount,
  comparable: asCount,
  excluded: asCount,
  beforeRate: numberOrNull,
  afterRate: numberOrNull,
  deltaPoints: numberOrNull,
})
export type RetestMetrics = ReturnType<typeof readRetestMetrics>

export const readRetestRound = lenient({
  id: readId,
  status: asText,
  createdAt: asText,
  finalizedAt: asText,
  actualCost: asCount,
  metrics: readRetestMetrics,
  pairs: eachRecord({
    question: asText,
    engine: asText,
    reason: asText,
    before: lenientPart(KEPT_ANSWER),
    after: lenientPart(KEPT_ANSWER),
  }),
})
export type RetestRound = ReturnType<typeof readRetestRound>

const readBatchMembers = lenient({
  id: readId,
  name: asText,
  samples: eachRecord({ question: asText }),
  engines: nameList,
  rounds: eachOf(readRetestRound),
  sourceCurrent: asFlag,
})

function readRetestBatch(value: unknown) {
  const { samples, ...batch } = readBatchMembers(value)
  return { ...batch, questions: samples.map(({ question }) => question) }
}
/** Questions and engines that stay the same from round to round. */
export type RetestBatch = ReturnType<typeof readRetestBatch>

export function readRetests(reply: unknown) {
  return {
    batches: eachOf(readRetestBatch)(reply),
    /** Of one question. Without it no round can be confirmed. */
    unitCost: numberOrNull(asObject(reply).unitCost),
  }
}
