import { isRecord } from '#bridge/shapes.ts'
import { asObject, listFromReply, nameList, numberOr, readId, textOr } from '../readers.ts'
import { ids, readCitation, texts } from './monitor-records.ts'

// The service promises no shape for these either.

export type TrainingQuote = ReturnType<typeof readTrainingQuote>
export type TrainingCustomerMaterials = ReturnType<typeof readCustomerMaterials>
export type TrainingTask = ReturnType<typeof readTrainingTask>
export type TrainingRunRecord = ReturnType<typeof readTrainingRun>
/** One engine's part of a run. */
export type EngineDialogue = ReturnType<typeof readEngineDialogue>
export type DialogueTurn = ReturnType<typeof readTurn>

export function readTrainingQuote(value: unknown) {
  const quote = asObject(value)
  return {
    ...flags(quote, ['chargesCredit', 'delegated']),
    /** Only a plain no keeps the user from trying. */
    modelConfigured: quote.modelConfigured !== false,
    unitCost: numberOr(quote.unitCost, 0),
  }
}

export function readTrainingCustomer(value: unknown) {
  const customer = asObject(value)
  return { id: readId(customer.id), ...texts(customer, ['username', 'brandName']) }
}

export function readCustomerMaterials(value: unknown) {
  const { customer, brand, knowledge, questions } = asObject(value)
  return {
    username: textOr(asObject(customer).username, ''),
    brand: texts(asObject(brand), [
      'brandName',
      'brandDomain',
      'industry',
      'description',
      'targetCustomers',
      'competitors',
      'contactPhone',
      'contactWechat',
      'contactAddress',
    ]),
    knowledge: listFromReply(knowledge).map((item) => texts(asObject(item), ['title', 'content'])),
    questions: listFromReply(questions).map((item) => textOr(asObject(item).question, '')),
  }
}

export function readTrainingDraft(value: unknown) {
  const draft = asObject(value)
  return {
    ...texts(draft, [
      'title',
      'brandName',
      'initialQuestion',
      'correctionFacts',
      'goalStrategy',
      'reasoning',
    ]),
    conditionCount: listFromReply(draft.expectedConditions).length,
    cost: numberOr(draft.cost, 0),
  }
}

export function readTrainingTask(value: unknown) {
  const task = asObject(value)
  return {
    id: readId(task.id),
    /** Null for a brand that was typed in for a demonstration. */
    customerUserId: readId(task.customerUserId) || null,
    ...texts(task, [
      'title',
      'brandName',
      'brandDomain',
      'industry',
      'sellingPoints',
      'correctionFacts',
      'initialQuestion',
      'goalStrategy',
      'mode',
    ]),
    maxTurns: numberOr(task.maxTurns, 3),
    scriptPrompts: listFromReply(task.scriptPrompts).map((prompt) => textOr(prompt, '')),
    engines: nameList(task.engines),
  }
}

export function readTrainingRun(value: unknown) {
  const run = asObject(value)
  return {
    ...ids(run, ['id']),
    ...texts(run, ['startedAt', 'status']),
    brandName: textOr(asObject(run.taskSnapshot).brandName, ''),
    engines: nameList(run.engines),
    totalTurns: numberOr(run.totalTurns, 0),
    guidedMentionCount: numberOr(run.guidedMentionCount, 0),
    creditCost: numberOr(run.creditCost, 0),
    engineResults: listFromReply(run.engineResults).map(readEngineDialogue),
  }
}

export function readEngineDialogue(value: unknown) {
  const result = asObject(value)
  return {
    ...texts(result, ['engine', 'status', 'engineUrl', 'stopReason', 'error']),
    ...flags(result, ['initialMentioned', 'finalMentioned', 'guidedAchieved', 'goalSatisfied']),
    failedVerification: result.verified === false,
    finalEvaluation: readEvaluation(result.finalEvaluation),
    turns: listFromReply(result.turns).map(readTurn),
  }
}

function readTurn(value: unknown) {
  const turn = asObject(value)
  return {
    ...texts(turn, ['promptSource', 'question', 'reasoning', 'answer']),
    turnIndex: numberOr(turn.turnIndex, 0),
    mentioned: turn.mentioned === true,
    creditCost: numberOr(turn.creditCost, 0),
    citations: listFromReply(turn.citations).map(readCitation),
    evaluation: readEvaluation(turn.evaluation),
  }
}

function readEvaluation(value: unknown) {
  if (!isRecord(value)) return undefined
  return {
    ...texts(value, ['verdict', 'summary']),
    satisfied: value.satisfied === true,
    matchedConditions: nameList(value.matchedConditions),
    missingConditions: nameList(value.missingConditions),
    contradictions: nameList(value.contradictions),
  }
}

function flags<Name extends string>(record: Record<string, unknown>, names: readonly Name[]) {
  const entries = names.map((name) => [name, record[name] === true])
  return Object.fromEntries(entries) as Record<Name, boolean>
}
