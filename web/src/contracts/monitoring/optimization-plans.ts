import { isRecord } from '#bridge/shapes.ts'
import { asObject, listFromReply, nameList, numberOr } from '../readers.ts'
import { ids, readEngineAnswer, readOptimizationPlan, texts } from './monitor-records.ts'

/** A plan with the evidence that it rested on, and all that has been done about it. */
export type SavedPlan = ReturnType<typeof readSavedPlan>
/** An answer that a plan or a retest has kept. */
export type KeptAnswer = ReturnType<typeof readKeptAnswer>
export type Publication = ReturnType<typeof readPublication>
/** Questions and engines that stay the same from round to round. */
export type RetestBatch = ReturnType<typeof readRetestBatch>
export type RetestRound = ReturnType<typeof readRetestRound>
export type RetestMetrics = ReturnType<typeof readRetestMetrics>

export function readSavedPlans(reply: unknown): SavedPlan[] {
  return listFromReply(reply).map(readSavedPlan)
}

function readSavedPlan(value: unknown) {
  const plan = asObject(value)
  const { template } = plan
  return {
    ...readOptimizationPlan(plan),
    ...ids(plan, ['jobId']),
    ...texts(plan, ['engine', 'createdAt']),
    version: numberOr(plan.version, 1),
    evidence: listFromReply(plan.evidence).map(readKeptAnswer),
    hiddenEvidenceCount: numberOr(plan.hiddenEvidenceCount, 0),
    template: isRecord(template)
      ? {
          ...texts(template, ['name']),
          available: template.available === true,
          knowledgeCount: listFromReply(template.knowledgeIds).length,
        }
      : undefined,
    generations: recordsOf(plan.generations).map((generation) => ({
      ...texts(generation, ['createdAt', 'status']),
      articleCount: numberOr(generation.articleCount, 0),
    })),
    articles: recordsOf(plan.articles).map((article) => ({
      ...texts(article, ['title']),
      available: article.available === true,
    })),
    publications: listFromReply(plan.publications).map(readPublication),
  }
}

function readKeptAnswer(value: unknown) {
  return { ...readEngineAnswer(value), ...texts(asObject(value), ['observedAt']) }
}

export function readPublication(value: unknown) {
  const publication = asObject(value)
  const { manualResult } = publication
  // A publishing task holds the person's finding in a record; a receipt may hold the bare word.
  const finding = isRecord(manualResult) ? manualResult.result : manualResult
  return {
    ...texts(publication, ['platform', 'status', 'verification', 'url']),
    isReviewing: finding === 'reviewing',
  }
}

export function readRetests(reply: unknown) {
  return {
    batches: listFromReply(reply).map(readRetestBatch),
    /** Of one question. Without it no round can be confirmed. */
    unitCost: numberOr(asObject(reply).unitCost, null),
  }
}

function readRetestBatch(value: unknown) {
  const batch = asObject(value)
  return {
    ...ids(batch, ['id']),
    ...texts(batch, ['name']),
    questions: recordsOf(batch.samples).map((sample) => texts(sample, ['question']).question),
    engines: nameList(batch.engines),
    rounds: listFromReply(batch.rounds).map(readRetestRound),
    sourceCurrent: batch.sourceCurrent === true,
  }
}

export function readRetestRound(value: unknown) {
  const round = asObject(value)
  return {
    ...ids(round, ['id']),
    ...texts(round, ['status', 'createdAt', 'finalizedAt']),
    actualCost: numberOr(round.actualCost, 0),
    metrics: readRetestMetrics(round.metrics),
    pairs: recordsOf(round.pairs).map((pair) => ({
      ...texts(pair, ['question', 'engine', 'reason']),
      before: isRecord(pair.before) ? readKeptAnswer(pair.before) : undefined,
      after: isRecord(pair.after) ? readKeptAnswer(pair.after) : undefined,
    })),
  }
}

/** Without a sample the rates are null, which is not 0 %. */
export function readRetestMetrics(value: unknown) {
  const metrics = asObject(value)
  return {
    expected: numberOr(metrics.expected, 0),
    comparable: numberOr(metrics.comparable, 0),
    excluded: numberOr(metrics.excluded, 0),
    beforeRate: numberOr(metrics.beforeRate, null),
    afterRate: numberOr(metrics.afterRate, null),
    deltaPoints: numberOr(metrics.deltaPoints, null),
  }
}

export function recordsOf(list: unknown): Record<string, unknown>[] {
  return listFromReply(list).filter(isRecord)
}
