import type { Publication } from '../../../contracts/monitoring/optimization-plans.ts'
import type { Labels } from '../../../domain/text/labels.ts'

const PUBLICATION_STATUS_LABELS: Labels = {
  queued: '排队中',
  running: '执行中',
  submitting: '提交中',
  published: '已发布',
  failed: '失败',
  cancelled: '已取消',
  uncertain: '待核实',
}

export const PLAN_ACTIVITY_STATUS_LABELS: Labels = {
  ...PUBLICATION_STATUS_LABELS,
  pending: '生成中',
  succeeded: '生成完成',
  partial: '部分完成',
}

/** Who says that a post is out. */
export const VERIFICATION_LABELS: Labels = {
  'user-confirmed': '用户确认',
  'client-reported': '客户端回执',
}

export function publicationStatusLabel({ status, isReviewing }: Publication): string {
  if (status === 'uncertain' && isReviewing) return '用户确认审核中'
  return PUBLICATION_STATUS_LABELS[status] ?? '状态待核实'
}
