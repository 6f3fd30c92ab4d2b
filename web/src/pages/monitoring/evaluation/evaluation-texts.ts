import type { BrandEvaluation } from '../../../contracts/monitoring/evaluation.ts'
import { BRAND_EVALUATION_STATUS_LABELS } from '../../../domain/monitoring.ts'

export function evaluationPath(id: string): string {
  return `/monitor/evaluation/${encodeURIComponent(id)}`
}

export function evaluationStatusLabel({ status }: BrandEvaluation): string {
  return BRAND_EVALUATION_STATUS_LABELS[status] ?? status
}
