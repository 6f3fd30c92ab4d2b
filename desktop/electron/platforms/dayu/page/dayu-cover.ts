/** The area for the cover: its mode, its slots, and the pictures that it shows. */
import { ancestorsOf, innermost } from '../../../page/elements.ts'
import { allVisible } from '../../../page/visibility.ts'
import { allWordsOf, documentMarks, SHOWN, wordsOf } from '../../kit/page/page-basics.ts'
import type { CoverSlots } from '../dayu-commands.ts'
import { DAYU_DRAFT } from './dayu-fields.ts'
import { IMAGE_DIALOG, picturesIn, PRESSABLE } from './dayu-uploads.ts'

export const COVER_TILE = '.article-write-article-cover-cover-item'
export const DIALOGS = '[role=dialog],.ant-modal,.el-dialog'

const OPENERS = ['设置封面', '上传封面', '添加封面']
const MAX_SLOTS = 2
/** Anything smaller is an icon. */
const MIN_COVER_PIXELS = 40

interface Marks {
  __vyrDayuCoverMode: true
  __vyrDayuCoverTargets: HTMLElement[]
}

/** With `write` it switches to the single cover, once, and keeps the slots for `coverOpen`. */
export function findCoverSlots({ write }: { write?: boolean }): CoverSlots {
  const marks = documentMarks<Marks>()
  const [mode, anotherMode] = exactLeaves('单封面')
  if (anotherMode) return { ready: false, ambiguous: true }
  if (write && mode) {
    const { control, selected } = readMode(mode)
    if (!marks.__vyrDayuCoverMode && !selected) control.click()
    marks.__vyrDayuCoverMode = true
    if (selected === false) return { ready: false, pending: true }
  }
  const openers = OPENERS.flatMap(exactLeaves).filter(liesOutside(IMAGE_DIALOG))
  const slots = openers.length
  if (write && slots > 0 && slots <= MAX_SLOTS) marks.__vyrDayuCoverTargets = openers
  const ready = coverImages().length > 0
  return { ready, slots, unsupported: slots === 0, ambiguous: slots > MAX_SLOTS }
}

export function openerOfSlot(slot: number): HTMLElement | undefined {
  return Number.isInteger(slot) ? documentMarks<Marks>().__vyrDayuCoverTargets?.[slot] : undefined
}

export function coverImages(): HTMLImageElement[] {
  return picturesIn(document, /^https:/u)
    .filter(liesOutside(`${IMAGE_DIALOG},${DIALOGS}`))
    .filter(
      ({ offsetWidth, offsetHeight }) => Math.min(offsetWidth, offsetHeight) >= MIN_COVER_PIXELS,
    )
    .filter((image) => image.closest(COVER_TILE) || ancestorsOf(image, 6).some(showsCover))
}

function showsCover(area: HTMLElement): boolean {
  const text = wordsOf(area)
  return text.length < 800 && text.includes('封面') && !OPENERS.some((word) => text.includes(word))
}

/** `selected` is undefined for a control that doesn't show it. */
function readMode(leaf: HTMLElement): { control: HTMLElement; selected?: boolean } {
  const option = leaf.closest('.article-write-article-cover_normal-option')
  const radio = option?.querySelector<HTMLElement>('.w-radio')
  if (radio) return { control: radio, selected: radio.matches('.w-radio_checked') }
  if (!leaf.matches('button[class*="article-write-article-cover_"]')) return { control: leaf }
  return { control: leaf, selected: leaf.matches('.article-write-article-cover_selected') }
}

function exactLeaves(label: string): HTMLElement[] {
  return innermost(
    allVisible(document, `${PRESSABLE},label,span,div`, SHOWN).filter(
      (leaf) => allWordsOf(leaf) === label,
    ),
  )
}

/** Neither in the article nor in one of these. */
function liesOutside(selector: string): (element: Element) => boolean {
  const [body] = DAYU_DRAFT.fields().bodies
  return (element) => !body?.contains(element) && !element.closest(selector)
}
