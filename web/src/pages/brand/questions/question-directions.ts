import type { QuestionRecord } from '../../../contracts/brand/keywords.ts'
import { CONTENT_DIRECTIONS } from '../../../domain/content.ts'
import { groupBy } from '../../../domain/group-by.ts'

export function questionDirectionLabel(direction = ''): string {
  if (direction === '') return '未分类'
  if (direction === 'custom') return '自定义提问词'
  return CONTENT_DIRECTIONS.find(({ key }) => key === direction)?.label ?? direction
}

const CYAN = 'bg-accent-soft text-accent'
const VIOLET = 'bg-info-soft text-info'
const EMERALD = 'bg-success-soft text-success'
const AMBER = 'bg-warning-soft text-warning'

/** Short labels, for where a direction stands above its own questions. */
const DIRECTION_BADGES = new Map([
  ['selection', { label: '选购', className: CYAN }],
  ['solution', { label: '方案', className: VIOLET }],
  ['wholesale', { label: '货源', className: EMERALD }],
  ['ranking', { label: '排名', className: AMBER }],
  ['direct', { label: '直查', className: CYAN }],
])

export function directionBadge(direction: string): { label: string; className: string } {
  return (
    DIRECTION_BADGES.get(direction) ?? {
      label: questionDirectionLabel(direction),
      className: VIOLET,
    }
  )
}

/** In the order in which the directions first appear; questions without one are under "". */
export function groupByDirection(
  questions: readonly QuestionRecord[],
): Map<string, QuestionRecord[]> {
  return groupBy(questions, ({ direction }) => direction ?? '')
}
