import { isRecord } from '#bridge/shapes.ts'
import { parseDiagnosis, type EvaluationDiagnosis } from './evaluation-diagnosis.ts'
import { parseFactCheck, type EvaluationFactCheck } from './fact-check.ts'
import { isMonitorReport, type MonitorReport } from './monitor-report.ts'
import {
  asObject,
  ensure,
  isBoolean,
  listFromReply,
  nameList,
  numberOr,
  text,
  textOr,
} from '../readers.ts'

/** How the answer engines see a brand: a set of questions that a desktop client puts to them. */
export interface BrandEvaluation {
  id: string
  taskId: string
  brandName: string
  companyName: string
  product: string
  competitors: string[]
  engines: string[]
  status: string
  isFree: boolean
  estimatedCost: number | null
  score: number | null
  questionCount: number
  /** Null when the reply doesn't tell. */
  shared: boolean | null
  /** No desktop client has gone on with it for long. */
  stalled: boolean
  stalledSince: string | null
  diagnosis: EvaluationDiagnosis | null
  createdAt: string
  updatedAt: string
}

export function parseBrandEvaluation(value: unknown): BrandEvaluation | null {
  if (!isRecord(value) || !text(1)(value.id)) return null
  const questionPack = asObject(value.questionPack)
  const { questions } = questionPack
  const engines = nameList(value.engines)
  const diagnosis = parseDiagnosis(value.diagnosis)
  return {
    id: value.id,
    taskId: textOr(value.taskId, ''),
    brandName: textOr(value.brandName, ''),
    companyName: textOr(value.companyName, ''),
    product: textOr(value.product, ''),
    competitors: nameList(value.competitors),
    engines: engines.length > 0 ? engines : nameList(questionPack.engines),
    status: textOr(value.status, 'queued'),
    isFree: value.isFree === true,
    estimatedCost: numberOr(value.estimatedCost, null),
    score: diagnosis?.score ?? null,
    // An evaluation without a pack asks the usual twelve.
    questionCount: Array.isArray(questions) ? questions.length : 12,
    shared: readShared(value),
    stalled: value.stalled === true,
    stalledSince: textOr(value.stalledSince, null),
    diagnosis,
    createdAt: textOr(value.createdAt, ''),
    updatedAt: textOr(value.updatedAt, ''),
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
    freeRemaining: numberOr(asObject(reply).freeRemaining, null),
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

/** An evaluation as anyone sees it who holds its link. */
export interface PublicBrandEvaluation {
  brandName: string
  companyName: string
  product: string
  competitors: string[]
  status: string
  createdAt: string
  diagnosis: EvaluationDiagnosis | null
  questions: PublicEvaluationQuestion[]
}

interface PublicEvaluationQuestion {
  question: string
  category: string
  mentioned: boolean
  /** How many engines have answered it. */
  engines: number
}

export function parsePublicBrandEvaluation(reply: unknown): PublicBrandEvaluation {
  ensure(isRecord(reply), '评估报告不存在或已被撤销')
  const evaluation = evaluationMembers(reply)
  const brandName = textOr(evaluation.brandName, '')
  ensure(brandName !== '', '评估报告内容无效')
  const { questions } = evaluation
  return {
    brandName,
    companyName: textOr(evaluation.companyName, ''),
    product: textOr(evaluation.product, ''),
    competitors: nameList(evaluation.competitors),
    status: textOr(evaluation.status, 'done'),
    createdAt: textOr(evaluation.createdAt, ''),
    diagnosis: parseDiagnosis(evaluation.diagnosis) ?? parseDiagnosis(reply.diagnosis),
    questions: Array.isArray(questions) ? questions.flatMap(readQuestion) : [],
  }
}

function readQuestion(value: unknown): PublicEvaluationQuestion[] {
  if (!isRecord(value) || !text(1)(value.question)) return []
  return [
    {
      question: value.question,
      category: textOr(value.category, ''),
      mentioned: value.mentioned === true,
      engines: numberOr(value.engines, 0),
    },
  ]
}
