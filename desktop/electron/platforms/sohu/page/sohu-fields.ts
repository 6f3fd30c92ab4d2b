/** Where title, body and cover are. They are looked up anew for every command. */
import { editorOf, type Editor, type FieldCandidates } from '../../../page/editing.ts'
import { all, innermost } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { describedFields } from '../../kit/page/described-fields.ts'
import { isTagged, ownText, platformVisible, shown } from './sohu-controls.ts'

const TITLE_LIMIT = 72
const COVER_ITEM = '.select-option > .option-item'
const COVER_GROUPS = 'fieldset,section,[role="group"],[class*="cover"],[class*="Cover"]'
const COVER_CAPTION = /^(?:封面(?:图|图片|设置)?|文章封面)$/u

export function fieldCandidates(): FieldCandidates {
  return describedFields('input,textarea', TITLE_LIMIT)
}

export function findEditor(): Editor | undefined {
  return editorOf(fieldCandidates())
}

/** The editor's own item for the cover, and any group that calls itself so. */
export function coverRegions(): HTMLElement[] {
  const groups = shown(document, COVER_GROUPS).filter(
    (group) =>
      COVER_CAPTION.test(canonicalText(group.querySelector('legend,label')?.textContent)) ||
      group.ariaLabel?.includes('封面'),
  )
  return innermost([...new Set([...groups, ...all(document, COVER_ITEM).filter(isCoverItem)])])
}

export function isCoverItem(item: Element | null | undefined): boolean {
  if (!item?.matches(COVER_ITEM) || !platformVisible(item)) return false
  return (
    all(item, ':scope > .cover-title').some((title) => ownText(title) === '封面') &&
    all(item, ':scope > .cover-button').some((button) => isTagged(button, 'content-button-cover'))
  )
}
