import { EDITABLE, fieldText, textNodesOf } from '../../../page/editing.ts'
import { all } from '../../../page/elements.ts'
import { attributeText, canonicalText } from '../../../page/page-text.ts'
import { allVisible } from '../../../page/visibility.ts'
import { SHOWN, wordsOf } from '../../kit/page/page-basics.ts'
import type { DraftRules } from '../../kit/staged/page/staged-draft.ts'
import { imageKey } from './bilibili-image-keys.ts'

const HINTS = ['placeholder', 'data-placeholder', 'aria-label', 'class', 'id']
const BODIES = `:is(.ProseMirror,.tiptap,${EDITABLE}):not([contenteditable="false"],${EDITABLE} *)`
const EMPTY_CAPTION =
  '.eva3-image-caption.is-placeholder[data-empty="true"][contenteditable="false"][aria-placeholder]'

export const BILIBILI_DRAFT: DraftRules = {
  fields,
  textOf,
  imageKey,
  uploadSigns: {
    busy: '[role=progressbar],[class*=uploading],.eva3-loading',
    failed: '.eva3-error,.eva3-image-content.upload-failed',
  },
}

export function allFields(): HTMLElement[] {
  const { titles, bodies } = fields()
  return [...titles, ...bodies]
}

function fields() {
  const titles = allVisible(document, `textarea,input:not([type=checkbox]),${EDITABLE}`, SHOWN)
  return {
    titles: titles.filter(isTitleLike),
    bodies: allVisible(document, BODIES, SHOWN).filter((field) => !isTitleLike(field)),
  }
}

function isTitleLike(field: HTMLElement): boolean {
  const hint = attributeText(field, HINTS)
  return /标题|title/iu.test(hint) && !hint.includes('正文')
}

/** Without the hint that stands in the empty caption under each picture. */
function textOf(field: HTMLElement): string {
  const hints = all(field, EMPTY_CAPTION).filter(
    (caption) => wordsOf(caption) === canonicalText(caption.ariaPlaceholder),
  )
  if (hints.length === 0) return fieldText(field)
  return textNodesOf(field)
    .filter((node) => !hints.some((hint) => hint.contains(node)))
    .map(({ data }) => data)
    .join('')
}
