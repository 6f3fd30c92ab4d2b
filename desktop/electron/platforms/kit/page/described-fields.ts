/** Finds title and body by what a page says about its fields, where no selector lasts. */
import { EDITABLE, type FieldCandidates } from '../../../page/editing.ts'
import { all, only, readableDocument } from '../../../page/elements.ts'
import { attributeText } from '../../../page/page-text.ts'
import { allVisible, isVisible } from '../../../page/visibility.ts'
import { SHOWN } from './page-basics.ts'

const HINTS = ['placeholder', 'data-placeholder', 'aria-label', 'name', 'id', 'class']
const TITLE_HINT = /标题|title/iu
const NO_TITLE_HINT = /作者|摘要|关键词|搜索|密码|手机|链接/u
const NO_BODY_HINT = /标题|title|作者|搜索|摘要|关键词|手机号|密码/iu
const EDITOR_FRAME_HINT = /editor|正文|文章|rich|mce|_ifr\b/iu

/** A field that holds at most `titleLimit` characters is a title without saying so. */
export function describedFields(titleFields: string, titleLimit: number): FieldCandidates {
  const titles = allVisible<HTMLInputElement>(document, titleFields, SHOWN).filter((field) => {
    const hint = hintOf(field)
    const looksLikeTitle = TITLE_HINT.test(hint) || field.maxLength === titleLimit
    return looksLikeTitle && !NO_TITLE_HINT.test(hint) && !field.disabled && !field.readOnly
  })
  const bodies = [document, ...editorFrames()]
    .flatMap(editablesOf)
    .filter(
      (field) =>
        field !== only(titles) &&
        isShownAtLeast(field, 260, 20) &&
        !field.parentElement?.closest(EDITABLE) &&
        !NO_BODY_HINT.test(hintOf(field)),
    )
  return { titles, bodies }
}

/** All that a page says about a field. */
export function hintOf(field: HTMLElement): string {
  const ids = field.getAttribute('aria-labelledby')?.split(/\s+/u) ?? []
  const labels = [
    ...((field as HTMLInputElement).labels ?? []),
    ...ids.map((id) => field.ownerDocument.getElementById(id)),
  ]
  return [attributeText(field, HINTS), ...labels.map((label) => label?.textContent)].join(' ')
}

function editorFrames(): Document[] {
  return all<HTMLIFrameElement>(document, 'iframe')
    .filter((frame) => isShownAtLeast(frame, 260, 60))
    .filter((frame) => EDITOR_FRAME_HINT.test(`${hintOf(frame)} ${frame.title}`))
    .flatMap((frame) => readableDocument(frame) ?? [])
    .filter(
      ({ location: address }) =>
        address.host === location.host || ['about:blank', 'about:srcdoc'].includes(address.href),
    )
}

function editablesOf(owner: Document): HTMLElement[] {
  const designed = owner !== document && owner.designMode === 'on' ? [owner.body] : []
  return [...new Set([...all(owner, EDITABLE), ...designed])]
}

function isShownAtLeast(element: Element, minWidth: number, minHeight: number): boolean {
  const { width, height } = element.getBoundingClientRect()
  return width >= minWidth && height >= minHeight && isVisible(element, SHOWN)
}
