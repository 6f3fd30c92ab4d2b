/*
 * Reads training replies member by member into flat records: quotes, customers, their materials,
 * drafts, tasks and runs. The exported types are derived from the readers, so a change to a reader
 * changes the type its users see. Where a value lies inside another member or is needed in another
 * form, a function spreads what the table has read and adds that value. Runs nest: a run holds the
 * dialogues of its engines, and a dialogue holds its turns.
 */
import { asCount, asFlag, asText, eachOf, lenient, lenientPart } from '../lenient.ts'
import { asObject, listFromReply, nameList, numberOr, readId } from '../readers.ts'
import { readCitation } from './monitor-records.ts'

// The service promises no shape for these either.

export const readTrainingQuote = lenient({
  chargesCredit: asFlag,
  delegated: asFlag,
  /** Only a plain no keeps the user from trying. */
  modelConfigured: (value) => value !== false,
  unitCost: asCount,
})
export type TrainingQuote = ReturnType<typeof readTrainingQuote>

export const readTrainingCustomer = lenient({ id: readId, username: asText, brandName: asText })

/**
 * The questions arrive as objects and are kept as bare texts: `{ question: 'a' }` becomes `'a'`.
 */
const readMaterials = lenient({
  brand: lenient({
    brandName: asText,
    brandDomain: asText,
    industry: asText,
    description: asText,
    targetCustomers: asText,
    competitors: asText,
    contactPhone: asText,
    contactWechat: asText,
    contactAddress: asText,
  }),
  knowledge: eachOf(lenient({ title: asText, content: asText })),
  questions: eachOf((question) => asText(asObject(question).question)),
})

/**
 * The username lies one level down in `customer`, while the materials are members of the reply
 * itself, so the same value is read twice and merged into one record.
 */
export function readCustomerMaterials(value: unknown) {
  const { customer } = asObject(value)
  return { username: asText(asObject(customer).username), ...readMaterials(value) }
}
export type TrainingCustomerMaterials = ReturnType<typeof readCustomerMaterials>

const readDraftMembers = lenient({
  title: asText,
  brandName: asText,
  initialQuestion: asText,
  correctionFacts: asText,
  goalStrategy: asText,
  reasoning: asText,
  cost: asCount,
})

/**
 * Only the number of expected conditions is kept: a list of three gives a `conditionCount` of 3,
 * and their wording is dropped.
 */
export function readTrainingDraft(value: unknown) {
  const { expectedConditions } = asObject(value)
  return { ...readDraftMembers(value), conditionCount: listFromReply(expectedConditions).length }
}

export const readTrainingTask = lenient({
  id: readId,
  /** Null for a brand that was typed in for a demonstration. */
  customerUserId: (value) => readId(value) || null,
  title: asText,
  brandName: asText,
  brandDomain: asText,
  industry: asText,
  sellingPoints: asText,
  correctionFacts: asText,
  initialQuestion: asText,
  goalStrategy: asText,
  mode: asText,
  // Falls back to 3, so a task whose limit can't be read doesn't end up with no turns at all.
  maxTurns: (value) => numberOr(value, 3),
  scriptPrompts: eachOf(asText),
  engines: nameList,
})
export type TrainingTask = ReturnType<typeof readTrainingTask>

/**
 * Serves the single turns and the final evaluation of a dialogue alike, so both can be shown by
 * the same code.
 */
const readEvaluation = lenientPart({
  verdict: asText,
  summary: asText,
  satisfied: asFlag,
  matchedConditions: nameList,
  missingConditions: nameList,
  contradictions: nameList,
})

/**
 * Citations go through the reader of the monitoring records, which gives them the same shape here
 * as there.
 */
const readTurn = lenient({
  promptSource: asText,
  question: asText,
  reasoning: asText,
  answer: asText,
  turnIndex: asCount,
  mentioned: asFlag,
  creditCost: asCount,
  citations: eachOf(readCitation),
  evaluation: readEvaluation,
})
export type DialogueTurn = ReturnType<typeof readTurn>

const readDialogueMembers = lenient({
  engine: asText,
  status: asText,
  engineUrl: asText,
  stopReason: asText,
  error: asText,
  initialMentioned: asFlag,
  finalMentioned: asFlag,
  guidedAchieved: asFlag,
  goalSatisfied: asFlag,
  finalEvaluation: readEvaluation,
  turns: eachOf(readTurn),
})

/**
 * Turns the question round: only a plain `verified: false` is a failure. A reply that lacks the
 * member gives false, so an engine that was not verified at all isn't reported as failed.
 */
export function readEngineDialogue(value: unknown) {
  return { ...readDialogueMembers(value), failedVerification: asObject(value).verified === false }
}
/** One engine's part of a run. */
export type EngineDialogue = ReturnType<typeof readEngineDialogue>

const readRunMembers = lenient({
  id: readId,
  startedAt: asText,
  status: asText,
  engines: nameList,
  totalTurns: asCount,
  guidedMentionCount: asCount,
  creditCost: asCount,
  engineResults: eachOf(readEngineDialogue),
})

/**
 * The brand comes from the snapshot of the task inside the run, so it can be shown without loading
 * the task.
 */
export function readTrainingRun(value: unknown) {
  const { taskSnapshot } = asObject(value)
  return { ...readRunMembers(value), brandName: asText(asObject(taskSnapshot).brandName) }
}
export type TrainingRunRecord = ReturnType<typeof readTrainingRun>
