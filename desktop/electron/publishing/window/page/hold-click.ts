import { removeReviewNotice, showReviewNotice } from './review-notice.ts'

export const MAY_BE_SENT =
  '平台可能已经收到本篇内容，请先到平台核对，避免重复发布。如确认没有收到，可在几秒后再次点击。'

/** Whoever clicks on and on hasn't read it. */
const READING_MS = 5000

/** Keeps an event from whatever the page does about it. */
export function blockEvent(event: Event): void {
  event.preventDefault()
  event.stopImmediatePropagation()
}

/**
 * For publish clicks in a window that is a person's: holds them back until there was the time to read each
 * of the warnings. One whose reason has gone isn't shown any more.
 */
export function holdUntilRead(
  warnings: () => readonly (string | undefined)[],
): (event: Event) => void {
  const toldAt = new Map<string, number>()
  const isRead = (text: string) => Date.now() - (toldAt.get(text) ?? Infinity) >= READING_MS
  return (event) => {
    const unread = warnings().find((text) => text !== undefined && !isRead(text))
    if (unread === undefined) return removeReviewNotice()
    toldAt.set(unread, Date.now())
    blockEvent(event)
    showReviewNotice(unread, () => !warnings().includes(unread))
  }
}
