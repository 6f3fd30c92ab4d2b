/**
 * Writes and reads title and body. Everything goes through the page's editing commands: the platform
 * discards a synthetic input event, and draws its own state over markup that was replaced.
 */
import { isTextField, parseInert, pasteHtml, type Editor } from '../../../page/editing.ts'
import { all } from '../../../page/elements.ts'
import { markersIn } from '../../../core/markers.ts'
import { canonicalText, saysMoreThan } from '../../../page/page-text.ts'
import { CONTENT_IMAGES, isLoaded } from '../../kit/page/images.ts'
import type { ArticleSpec, Draft, DraftCheck, Field, FillAnswer } from '../toutiao-commands.ts'
import { focusBarrier } from './toutiao-barrier.ts'
import { imageKey, imageSnapshot, sameImages } from './toutiao-body.ts'
import { allShown, shownText } from './toutiao-controls.ts'
import {
  findEditor,
  hasFocus,
  isEditable,
  isEmptyDraft,
  isEmptyField,
  rangeIn,
  textIn,
} from './toutiao-fields.ts'

const UPLOAD_FAILED = /图片上传失败|上传图片失败/gu

export function clearFields(): { cleared: boolean } {
  const editor = findEditor()
  if (!editor) return { cleared: false }
  for (const field of ['title', 'body'] as const) {
    if (!isEmptyField(editor, field) && selectAll(editor[field])) document.execCommand('delete')
  }
  return { cleared: isEmptyDraft(editor) }
}

export function fillFields({ title, html }: Draft): FillAnswer {
  const editor = findEditor()
  if (!editor) return { filled: false, reason: 'editor' }
  if (!isEmptyDraft(editor)) return { filled: false, reason: 'not-empty' }

  if (!selectForWriting(editor, 'title')) return { filled: false, reason: 'focus' }
  document.execCommand('delete')
  if (!mayWrite(editor, 'title')) return { filled: false, reason: 'focus' }
  const isTitled =
    document.execCommand('insertText', false, title) &&
    mayWrite(editor, 'title') &&
    textIn(editor, 'title') === canonicalText(title)
  if (!isTitled) return { filled: false, reason: 'title' }
  return pasteBody(editor, html) ? { filled: true } : { filled: false, reason: 'body' }
}

/** Whether a paste has been committed by now. */
export function readFill({ title, html }: Draft): FillAnswer {
  const editor = findEditor()
  if (!editor) return { filled: false, reason: 'editor' }
  const pasted = parseInert(html)
  const [actual, expected] = [textIn(editor, 'body'), canonicalText(pasted.textContent)]
  const diagnostic = {
    titleMatches: textIn(editor, 'title') === canonicalText(title),
    textMatches: actual === expected,
    actualLength: actual.length,
    expectedLength: expected.length,
    actualImages: all(editor.body, CONTENT_IMAGES).length,
    expectedImages: all(pasted, 'img').length,
  }
  const { titleMatches, textMatches, actualImages, expectedImages } = diagnostic
  return { filled: titleMatches && textMatches && actualImages === expectedImages, diagnostic }
}

export function checkDraft(spec: ArticleSpec): DraftCheck {
  const editor = findEditor()
  if (!editor) return { ready: false, matches: false }
  const shown = shownText(editor.body)
  const markers = markersIn(shown, spec.images)
  const snapshot = imageSnapshot(editor.body)
  const imageKeys = snapshot.images.filter(isLoaded).map(imageKey).filter(Boolean)
  const external = snapshot.images.filter(
    (image) => !imageKey(image) && /^https?:/iu.test(image.getAttribute('src') || image.currentSrc),
  ).length
  const failed = saysMoreThan(spec.text, canonicalText(shown), UPLOAD_FAILED)
  const pending =
    !snapshot.loaded ||
    imageKeys.length < snapshot.images.length ||
    allShown(editor.body, '[class*="uploading"],[role="progressbar"]').length > 0
  const titleMatches = textIn(editor, 'title') === canonicalText(spec.title)
  const bodyMatches = textIn(editor, 'body') === spec.text && markers.length === 0
  return {
    ready: true,
    matches: titleMatches && bodyMatches && sameImages(snapshot, spec) && !pending && !failed,
    titleMatches,
    markers,
    uploaded: imageKeys.length,
    external,
    imageKeys,
    pending,
    failed,
  }
}

/** A paste that the editor has taken over may land later; a second insertion would compete with it. */
function pasteBody(editor: Editor, html: string): boolean {
  if (!selectForWriting(editor, 'body')) return false
  const isIgnored = pasteHtml(editor.body, html) === 'ignored'
  if (!mayWrite(editor, 'body')) return false
  if (isIgnored && !document.execCommand('insertHTML', false, html)) return false
  const expected = canonicalText(parseInert(html).textContent)
  return mayWrite(editor, 'body') && (!expected || textIn(editor, 'body') === expected)
}

function selectForWriting(editor: Editor, field: Field): boolean {
  return isOpen(editor, field) && selectAll(editor[field]) && mayWrite(editor, field)
}

/** Asked before every edit: any of the platform's handlers may open a layer in the middle of a call. */
function mayWrite(editor: Editor, field: Field): boolean {
  return hasFocus(editor[field]) && isOpen(editor, field)
}

function isOpen(editor: Editor, field: Field): boolean {
  const isWhole = [editor.title, editor.body].every((part) => part.isConnected && isEditable(part))
  return isWhole && document.hasFocus() && !focusBarrier(editor[field])
}

function selectAll(field: HTMLElement): boolean {
  if (!isEditable(field)) return false
  field.focus()
  if (!hasFocus(field)) return false
  if (isTextField(field)) {
    field.select()
    return true
  }
  getSelection()?.selectAllChildren(field)
  return rangeIn(field) !== undefined
}
