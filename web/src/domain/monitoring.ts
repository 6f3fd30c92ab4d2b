import type { Labels } from './text/labels.ts'

/** Statuses come from the service, which may know more of them than these tables. */

export const QUERY_PLAN_STATUS_LABELS: Labels = {
  active: '执行中',
  paused: '已暂停',
  finished: '已完成',
  stopped_balance: '余额不足已停机',
  cancelled: '已取消',
}

export const BRAND_EVALUATION_STATUS_LABELS: Labels = {
  queued: '等待桌面端执行',
  running: '正在执行',
  done: '已完成',
  failed: '执行失败',
  cancelled: '已取消',
}

export const EVALUATION_QUESTION_CATEGORIES: Labels = {
  awareness: '品牌认知',
  category: '品类推荐',
  comparison: '竞品对比',
  risk: '口碑风险',
}

/** For dimensions that come without a label of their own. The service has used several names. */
export const EVALUATION_DIMENSION_LABELS: Labels = {
  mentionRate: '品牌提及',
  mention: '品牌提及',
  visibility: '品牌提及',
  top3Ranking: '头部排名',
  ranking: '头部排名',
  competitorVoice: '竞品声量',
  competitor: '竞品声量',
  competitors: '竞品声量',
  sentiment: '口碑情感',
  citationOwnership: '引用归属',
  citation: '引用归属',
  citations: '引用归属',
  contactExposure: '联系曝光',
  contact: '联系曝光',
  exposure: '联系曝光',
}

/** Named competitors add a group of questions that compare with them. */
export function evaluationQuestionCount(competitors: readonly string[]): number {
  return competitors.length > 0 ? 12 : 9
}

export function evaluationCost(competitors: readonly string[], unitPrice: number): number {
  return evaluationQuestionCount(competitors) * unitPrice
}

interface Share {
  expiresAt: string | null
}

/** For the links to reports and to evaluations alike. */
export function monitorShareExpiryText({ expiresAt }: Share): string {
  if (!expiresAt) return '撤销前长期有效'
  return `有效期至 ${new Date(expiresAt).toLocaleString('zh-CN')}`
}
