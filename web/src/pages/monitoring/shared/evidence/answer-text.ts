import type { Citation } from '../../../../contracts/monitoring/monitor-records.ts'
import { parseWebAddress, safeHref } from '../../../../domain/web-address.ts'

/** What engines leave on lines that look empty: references to a space, and zero-width characters. */
const INVISIBLE = /&#x0*20;|&#0*32;|&nbsp;|\u200b|\u200c|\u200d|\ufeff/giu

/** An answer or a reasoning as it is shown: at most one empty line, and visible lines untouched. */
export function tidyAnswerText(text: string): string {
  return text
    .split(/\r\n?|\n/u)
    .map((line) => (line.replace(INVISIBLE, '').trim() === '' ? '' : line))
    .join('\n')
    .replace(/\n{3,}/gu, '\n\n')
    .trim()
}

/** Engines often title a source by its footnote mark alone. */
const MARK_ONLY = /^[\s\-−–—[\]()【】（）\d,，、]*$/u

export function citationLabel({ title, url }: Citation): string {
  if (!MARK_ONLY.test(title)) return title.trim()
  return parseWebAddress(safeHref(url))?.hostname.replace(/^www\./u, '') || '参考来源'
}
