import type { WebsiteTask } from '../../../contracts/website/article-task.ts'
import { beijingFields } from '../../../domain/time/beijing-time.ts'

export const WEEKDAY_NAMES = ['一', '二', '三', '四', '五', '六', '日']

export function describeTaskSchedule({
  frequency,
  monthDay,
  weekdays,
  runTime,
}: WebsiteTask): string {
  if (frequency === 'monthly') return `每月 ${monthDay} 日 ${runTime}`
  if (frequency === 'daily') return `每天 ${runTime}`
  return `每周${weekdays.map((day) => WEEKDAY_NAMES[day - 1]).join('、')} ${runTime}`
}

/** In Beijing, as "05/07 09:00". */
export function formatNextRun(nextRunAt: string): string {
  const { day, clock } = beijingFields(nextRunAt)
  return day ? `${day.slice(5).replace('-', '/')} ${clock}` : '—'
}
