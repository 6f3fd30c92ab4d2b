/** Reading, clearing and filling the editor. */
import {
  isTextField,
  parseInert,
  pasteHtml,
  selectContents,
  setFieldText,
  type Editor,
} from '../../../page/editing.ts'
import { unwrapLeftovers } from '../../../page/leftover-blocks.ts'
import { markersIn } from '../../../core/markers.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { areArticleImages, isUploaded } from '../../kit/page/images.ts'
import { writeText } from '../../kit/staged/page/field-writing.ts'
import type { DraftState, WechatMpCommands, WechatMpSpec } from '../wechat-mp-commands.ts'
import {
  contentImages,
  fields,
  findEditor,
  isEmptyField,
  keysOf,
  textIn,
} from './wechat-mp-fields.ts'
import { structureOf } from './wechat-mp-structure.ts'

const NO_EDITOR = { filled: false, cleared: false, reason: 'editor' }

/** Each way in which the editor may differ from the article. */
export function compareDraft(spec: Partial<WechatMpSpec>) {
  const { titles, bodies } = fields()
  const [[title], [body]] = [titles, bodies]
  const { images: slots = [], imageKeys = [] } = spec
  const images = contentImages(body)
  const parts = {
    ready: titles.length === 1 && bodies.length === 1,
    titleMatch: title !== undefined && textIn(title) === canonicalText(spec.title),
    textMatch: body !== undefined && textIn(body) === spec.text,
    imagesMatch: areArticleImages(images, { images: slots, imageKeys }),
  }
  const structure = structureOf(body, spec)
  // As rendered: without a break behind it, a marker would run into the next paragraph's digits.
  const markers = [...new Set(markersIn(body?.innerText ?? '', slots))]
  const matches = Object.values(parts).every(Boolean) && structure.matches && markers.length === 0
  return { ...parts, matches, titles, bodies, images, structure, markers }
}

export function readDraft(spec: Partial<WechatMpSpec>): DraftState {
  const { ready, matches, titles, bodies, images, structure, markers } = compareDraft(spec)
  return {
    ready,
    ambiguous: titles.length > 1 || bodies.length > 1,
    empty: ready && [...titles, ...bodies].every(isEmptyField),
    matches,
    imageCount: images.filter(isUploaded).length,
    imageKeys: keysOf(images),
    markers,
    structure,
  }
}

/** Every marker must still be a paragraph of its own, in its place. */
export function checkFill({ title, html }: WechatMpSpec): WechatMpCommands['fill-check']['answer'] {
  const text = canonicalText(parseInert(html ?? '').textContent)
  const { ready, titleMatch, textMatch, structure } = compareDraft({ title, text, html })
  return { filled: ready && titleMatch && textMatch && structure.matches, structure }
}

export async function clearDraft(): Promise<WechatMpCommands['clear']['answer']> {
  const editor = findEditor()
  if (!editor) return NO_EDITOR
  emptyField(editor.title)
  emptyField(editor.body)
  await unwrapLeftovers(editor.body)
  return { cleared: isEmpty(editor) }
}

export async function fillDraft({
  title,
  html,
}: WechatMpCommands['fill']['input']): Promise<WechatMpCommands['fill']['answer']> {
  const editor = findEditor()
  if (!editor) return NO_EDITOR
  if (!isEmpty(editor)) return { filled: false, reason: 'not-empty' }
  if (!(await writeText(editor.title, title, { textOf: textIn }))) {
    return { filled: false, reason: 'title' }
  }
  return writeBody(editor.body, html) ? { filled: true } : { filled: false, reason: 'body' }
}

function isEmpty({ title, body }: Editor): boolean {
  return isEmptyField(title) && isEmptyField(body)
}

function emptyField(field: HTMLElement): void {
  if (isEmptyField(field)) return
  if (isTextField(field)) {
    setFieldText(field, '')
    return
  }
  selectContents(field)
  field.ownerDocument.execCommand('delete')
}

/** The editor shows a paste late, so one that it has taken is believed until the next check. */
function writeBody(body: HTMLElement, html: string): boolean {
  if (body.matches('.ProseMirror') && pasteHtml(body, html) === 'handled') return true
  selectContents(body)
  const isInserted = body.ownerDocument.execCommand('insertHTML', false, html)
  if (isInserted && textIn(body) === canonicalText(parseInert(html).textContent)) return true
  return pasteHtml(body, html) === 'handled'
}
