import { DATED_TIME, readBeijingTime, RECENT_TIME } from '../../../../core/beijing-time.ts'
import { ancestorsOf, only } from '../../../../page/elements.ts'
import { compact, shownText } from '../../../../page/page-text.ts'
import { isVisible } from '../../../../page/visibility.ts'
import { PLATFORMS_OWN, VISIBLE, type ObservedPage } from '../observed-page.ts'
import { ofSubmission } from './list-records.ts'

/** The older lists of Baijiahao and WeChat, whose rows are believed only when they hold nothing else. */

const MAX_ANCESTORS = 5
const MAX_ROW_LENGTH = 700

const STATUS = /^(?:已发表|已发布|审核中|草稿|未发布|待发布|待审核|未通过|已撤回|已下线|发布失败)$/u
const CONTROL_LABEL = /^(?:撤回|编辑|删除|预览|查看|查看详情|更多)$/u
const CONTROLS = 'button, [role="button"], a:not([href]), a[href^="#"], a[href^="javascript:" i]'
const ROWS = 'li, tr, section, [role="listitem"], [role="row"]'

export interface FieldRowRules {
  /** The statuses that are looked for; any other ends the search. */
  statuses: readonly string[]
  hasRecentDays?: boolean
}

/** The time of the row around the page's one title. */
export function findFieldRowTime(page: ObservedPage, rules: FieldRowRules): number | undefined {
  const rows = page.titleNodes.map((title) => ({ submittedAt: readTime(title, page.now, rules) }))
  return only(ofSubmission(rows, page.since))?.submittedAt
}

function readTime(title: Element, now: number, rules: FieldRowRules): number | undefined {
  const isTime = (field: string) =>
    DATED_TIME.test(field) || (rules.hasRecentDays === true && RECENT_TIME.test(field))

  for (const row of ancestorsOf(title, MAX_ANCESTORS)) {
    if (shownText(row).length > MAX_ROW_LENGTH || !isVisible(row, VISIBLE)) return undefined
    const fields = fieldsOf(row, title)
    const statuses = fields.filter((field) => STATUS.test(field))
    const times = fields.filter(isTime)
    const hasOtherFields = statuses.length + times.length < fields.length
    if (hasOtherFields || statuses.length > 1 || times.length > 1) return undefined
    const [[status], [time]] = [statuses, times]
    if (status && !rules.statuses.includes(status)) return undefined
    if (status && time) return readBeijingTime(time, now)
    if (time || row.matches(ROWS)) return undefined
  }
  return undefined
}

function fieldsOf(element: Element, title: Element): string[] {
  if (element === title || !isVisible(element, PLATFORMS_OWN)) return []
  if (element.matches(CONTROLS) && CONTROL_LABEL.test(shownText(element))) return []
  return [...element.childNodes].flatMap((child) => {
    if (child instanceof Element) return fieldsOf(child, title)
    return child instanceof Text && compact(child.data) ? [compact(child.data)] : []
  })
}
