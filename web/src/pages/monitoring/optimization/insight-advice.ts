import type { OptimizationInsight } from '../../../features/monitor-insights/optimization-insights.ts'
import type { Tone } from '../../../ui/status/Chip.tsx'

export function insightNextStep(insight: OptimizationInsight): { text: string; tone: Tone } {
  if (insight.waiting) return { text: '等待本次执行完成', tone: 'info' }
  if (insight.job.status === 'cancelled') return { text: '本次执行已取消', tone: 'neutral' }
  if (insight.successful.length === 0) return { text: '先取得有效回答', tone: 'danger' }
  if (insight.stale) return { text: '先更新监控样本', tone: 'neutral' }
  if (insight.competitors.length > 0) return { text: '核对竞品提及与我们的资料', tone: 'warning' }
  if (insight.missingBrand.length > 0) return { text: '核对品牌识别与内容覆盖', tone: 'warning' }
  return { text: '已有品牌提及，继续观察', tone: 'success' }
}

/** For an insight from which no content can be prepared. */
export function whyNothingToPrepare(insight: OptimizationInsight, hasBrand: boolean): string {
  if (insight.job.status === 'cancelled') return '取消的任务不用于准备新内容。'
  if (insight.waiting) return '本次任务尚未结束，先等待回传；不以旧回答代替本次结果。'
  if (insight.stale) return '最新成功样本已超过7天，请重新监控后再作判断。'
  if (insight.successful.length === 0) return '先在客户端处理登录、验证或执行问题，再核对回答。'
  return hasBrand ? '当前样本已识别到品牌，无需仅为增加文章数量重复生成。' : '请先完善品牌资料。'
}

export function optimizationCommandLink(taskId: string, jobId: string, engine = 'all'): string {
  const query = { monitorTask: taskId, monitorJob: jobId, monitorEngine: engine }
  return `/command?${new URLSearchParams(query)}`
}
