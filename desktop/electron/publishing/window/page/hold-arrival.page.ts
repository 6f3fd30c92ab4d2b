import { all, readableDocument } from '../../../page/elements.ts'
import { compact } from '../../../page/page-text.ts'
import { ARRIVAL_ENDS, ARRIVAL_IS_THEIRS, type Arrival } from './arrival-end.ts'
import { blockEvent, holdUntilRead, MAY_BE_SENT } from './hold-click.ts'
import { removeReviewNotice, showReviewNotice } from './review-notice.ts'

const CONTROLS =
  'button, a, input, [role="button"], [class*="btn" i], [class*="button" i], [class*="publish" i]'
const PUBLISHES = /发布|发表|群发|投稿|提交|确认|确定|publish|submit|send/iu
const FIELDS = 'input, textarea, [contenteditable]'
const LOADING_NOTICE = '正在准备或核对最终发布授权，请等待完成。'
const MARK_LENGTH = 12
/** While other tasks hold the host up, a guard may be late. One that hasn't come by then never will. */
const PATIENCE_MS = 10 * 60_000

/**
 * Runs before a new document's own scripts. Its editor may show the draft again long before the host can
 * reach it, and a click in it would go out unseen. In doubt a click is held back: it can be made again.
 */
export default function holdArrival({ draft, isTheirs }: Arrival): void {
  if (window !== window.top) return
  let heldFor: 'guard' | 'person' | undefined = isTheirs ? 'person' : 'guard'
  const endWait = (next?: 'person'): void => {
    if (heldFor !== 'guard') return
    heldFor = next
    removeReviewNotice()
  }
  document.addEventListener(ARRIVAL_ENDS, () => {
    endWait()
    // A guard that comes late takes over, or both would hold the same click.
    heldFor = undefined
  })
  document.addEventListener(ARRIVAL_IS_THEIRS, () => endWait('person'))
  addEventListener('load', () => setTimeout(endWait, PATIENCE_MS), { once: true })
  const hold = holdUntilRead()
  const marks = draft.map((text) => compact(text).slice(0, MARK_LENGTH)).filter(Boolean)
  for (const type of ['mousedown', 'click', 'submit']) {
    addEventListener(
      type,
      (event) => {
        // Clicks of scripts are the page's own, or close a guide.
        if (!heldFor || !event.isTrusted || !mayPublish(event)) return
        if (!holdsDraft(document, marks)) return
        if (heldFor === 'person') return void hold(event, () => [{ text: MAY_BE_SENT }])
        blockEvent(event)
        showReviewNotice(LOADING_NOTICE, () => heldFor !== 'guard')
      },
      true,
    )
  }
}

function mayPublish({ type, target }: Event): boolean {
  if (type === 'submit') return true
  const { isContentEditable, localName: kind } = target as HTMLElement
  const control = (target as Partial<Element> | null)?.closest?.(CONTROLS)
  // Whoever clicks into the text writes, whatever the form around it is called.
  if (!control || isContentEditable || kind === 'textarea') return false
  const { id, className, localName, textContent } = control
  return PUBLISHES.test(
    [textContent, (control as HTMLInputElement).value, id, className, localName].join(' '),
  )
}

function holdsDraft(page: Document, marks: readonly string[]): boolean {
  const texts = all<HTMLInputElement>(page, FIELDS).map((field) =>
    compact(field.value ?? field.textContent),
  )
  return (
    texts.some((text) => marks.some((mark) => text.includes(mark))) ||
    all<HTMLIFrameElement>(page, 'iframe').some((frame) => {
      const inner = readableDocument(frame)
      return inner !== undefined && holdsDraft(inner, marks)
    })
  )
}
