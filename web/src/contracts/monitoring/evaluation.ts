import { isRecord } from '#bridge/shapes.ts'
import { asCount, asFlag, asText, lenient, numberOrNull, textOrNull } from '../lenient.ts'
import { parseDiagnosis } from './evaluation-diagnosis.ts'
import { parseFactCheck, type EvaluationFactCheck } from './fact-check.ts'
import { isMonitorReport, type MonitorReport } from './monitor-report.ts'
import { asObject, ensure, isBoolean, listFromReply, nameList, text, textOr } from '../readers.ts'

const readMembers = lenient({
  id: asText,
  taskId: asText,
  brandName: asText,
  companyName: asText,
  product: asText,
  competitors: nameList,
  engines: nameList,
  status: (value) => textOr(value, 'queued'),
  isFree: asFlag,
  estimatedCost: numberOrNull,
  /** No desktop client has gone on with it for long. */
  stalled: asFlag,
  stalledSince: textOrNull,
  diagnosis: parseDiagnosis,
  createdAt: asText,
  updatedAt: asText,
})

/** How the answer engines see a brand: a set of questions that a desktop client puts to them. */
export type BrandEvaluation = NonNullable<ReturnType<typeof parseBrandEvaluation>>

export function parseBrandEvaluation(value: unknown) {
  if (!isRecord(value) || !text(1)(value.id)) return null
  const evaluation = readMembers(value)
  const { engines, questions } = asObject(value.questionPack)
  return {
    ...evaluation,
    engines: evaluation.engines.length > 0 ? evaluation.engines : nameList(engines),
    score: evaluation.diagnosis?.score ?? null,
    // An evaluation without a pack asks the usual twelve.
    questionCount: Array.isArray(questions) ? questions.length : 12,
    /** Null when the reply doesn't tell. */
    shared: readShared(value),
  }
}

function readShared({ share, shared }: Record<string, unknown>): boolean | null {
  if (isRecord(share)) return true
  if (share === null) return false
  return isBoolean(shared) ? shared : null
}

export interface BrandEvaluationList {
  evaluations: BrandEvaluation[]
  /** Free evaluations that the account has left, if the service tells. */
  freeRemaining: number | null
}

export function parseBrandEvaluationList(reply: unknown): BrandEvaluationList {
  return {
    evaluations: listFromReply(reply, ['evaluations', 'items'])
      .map(parseBrandEvaluation)
      .filter((evaluation) => evaluation !== null),
    freeRemaining: numberOrNull(asObject(reply).freeRemaining),
  }
}

export interface BrandEvaluationDetail {
  evaluation: BrandEvaluation
  report: MonitorReport | null
  factCheck: EvaluationFactCheck | null
}

export function parseBrandEvaluationDetail(reply: unknown): BrandEvaluationDetail {
  ensure(isRecord(reply), '评估详情响应无效')
  const evaluation = parseBrandEvaluation(evaluationMembers(reply))
  ensure(evaluation !== null, '评估详情响应无效')
  return {
    evaluation: {
      ...evaluation,
      diagnosis: parseDiagnosis(reply.diagnosis) ?? evaluation.diagnosis,
    },
    report: isMonitorReport(reply.report) ? reply.report : null,
    factCheck: parseFactCheck(reply.factCheck),
  }
}

/** Some replies hold the evaluation beside other things, some are the evaluation. */
function evaluationMembers(reply: Record<string, unknown>): Record<string, unknown> {
  return isRecord(reply.evaluation) ? reply.evaluation : reply
}

/** What became of the wish to cancel; an evaluation that runs already goes on. */
export interface EvaluationCancel {
  evaluation: BrandEvaluation
  cancelled: boolean
}

export function parseEvaluationCancel(reply: unknown): EvaluationCancel | null {
  if (!isRecord(reply)) return null
  const evaluation = parseBrandEvaluation(reply.evaluation)
  return evaluation && { evaluation, cancelled: reply.cancelled === true }
}

const readQuestion = lenient({
  question: asText,
  category: asText,
  mentioned: asFlag,
  /** How many engines have answered it. */
  engines: asCount,
})

const readPublicMembers = lenient({
  brandName: asText,
  companyName: asText,
  product: asText,
  competitors: nameList,
  status: (value) => textOr(value, 'done'),
  createdAt: asText,
  questions: (value) =>
    Array.isArray(value) ? value.map(readQuestion).filter(({ question }) => question !== '') : [],
})

/** An evaluation as anyone sees it who holds its link. */
export type PublicBrandEvaluation = ReturnType<typeof parsePublicBrandEvaluation>

export function parsePublicBrandEvaluation(reply: unknown) {
  ensure(isRecord(reply), '评估报告不存在或已被撤销')
  const members = evaluationMembers(reply)
  const evaluation = readPublicMembers(members)
  ensure(evaluation.brandName !== '', '评估报告内容无效')
  return {
    ...evaluation,
    diagnosis: parseDiagnosis(members.diagnosis) ?? parseDiagnosis(reply.diagnosis),
  }
}
