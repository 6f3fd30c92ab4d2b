/** Reading, clearing and filling the editor of a staged platform. */
import { editorOf, type Editor, type FieldCandidates } from '../../../../page/editing.ts'
import { all } from '../../../../page/elements.ts'
import { markersIn } from '../../../../core/markers.ts'
import { canonicalText, saysMoreThan } from '../../../../page/page-text.ts'
import { allVisible } from '../../../../page/visibility.ts'
import { areArticleImages, CONTENT_IMAGES, isLoaded, pinnedImages } from '../../page/images.ts'
import { SHOWN } from '../../page/page-basics.ts'
import type { DraftState, StagedCommands, StagedSpec } from '../staged-commands.ts'
import {
  emptyField,
  isEmptyField,
  writeMarkup,
  writeText,
  type WritingRules,
} from './field-writing.ts'

/** A page must not decide how much it tells us. */
const MAX_COUNT = 256
const UPLOAD_FAILED = /图片上传失败|上传异常|重新上传/gu

export interface DraftRules extends WritingRules {
  /** Looked up anew for every reading. */
  fields: () => FieldCandidates
  /** Of a loaded image; empty for one that the platform hasn't taken. */
  imageKey: (image: HTMLImageElement) => string
  /** What shows in the body while an image uploads, and after it has failed. Not all editors tell. */
  uploadSigns?: { busy: string; failed?: string }
  /** The editor counts as empty whatever images it holds. */
  emptyDespiteImages?: boolean
}

/** Title field and body, when each is there exactly once. */
export function findEditor({ fields }: DraftRules): Editor | undefined {
  return editorOf(fields())
}

export function readDraft(rules: DraftRules, spec: Partial<StagedSpec> = {}): DraftState {
  const { titles, bodies } = rules.fields()
  const [[title], [body]] = [titles, bodies]
  const ready = titles.length === 1 && bodies.length === 1
  const titleText = title && canonicalText(rules.textOf(title))
  const bodyText = body && canonicalText(rules.textOf(body))
  const { complete, count, ...images } = readImages(rules, body, spec)
  const counts = {
    titleCount: titles.length,
    bodyCount: bodies.length,
    frameCount: all(document, 'iframe').length,
    uploadedCount: images.uploaded,
    ...(body && { imageCount: count }),
  }
  const capped = Object.entries(counts).map(([name, value]) => [name, Math.min(value, MAX_COUNT)])
  return {
    ready,
    editorPresent: titles.length + bodies.length > 0,
    ambiguous: titles.length > 1 || bodies.length > 1,
    empty: ready && !titleText && !bodyText && (count === 0 || rules.emptyDespiteImages === true),
    matches: ready && titleText === canonicalText(spec.title) && bodyText === spec.text && complete,
    ...images,
    diagnostic: { ...Object.fromEntries(capped), markerCount: images.markers.length },
  }
}

/** Whether the editor holds the article, with the very images that the run has pinned. */
export function holdsArticle(rules: DraftRules, spec: StagedSpec): boolean {
  return pinnedImages(spec) && readDraft(rules, spec).matches
}

/** The key of each image in the body, in their order. */
export function imageKeysIn(body: HTMLElement, { imageKey }: Pick<DraftRules, 'imageKey'>) {
  return all<HTMLImageElement>(body, CONTENT_IMAGES).map((image) =>
    isLoaded(image) ? imageKey(image) : '',
  )
}

export async function clearDraft(rules: DraftRules): Promise<StagedCommands['clear']['answer']> {
  const editor = findEditor(rules)
  if (!editor) return { cleared: false, reason: 'editor' }
  const titleCleared = await emptyField(editor.title, rules)
  // A second wait would gain nothing.
  if (!titleCleared && rules.settleMs) return { cleared: false }
  await emptyField(editor.body, rules)
  return { cleared: isEmpty(editor, rules) }
}

export async function fillDraft(
  rules: DraftRules,
  { title, html }: StagedCommands['fill']['input'],
): Promise<StagedCommands['fill']['answer']> {
  const editor = findEditor(rules)
  if (!editor) return { filled: false, reason: 'editor' }
  if (!isEmpty(editor, rules)) return { filled: false, reason: 'not-empty' }
  if (!(await writeText(editor.title, title, rules))) return { filled: false, reason: 'title' }
  // While the title settled, the page may have built its editor anew.
  const present = rules.settleMs ? findEditor(rules) : editor
  if (present?.title !== editor.title || present.body !== editor.body) {
    return { filled: false, reason: 'editor-changed' }
  }
  const filled = await writeMarkup(editor.body, html, rules)
  return filled ? { filled } : { filled, reason: 'body' }
}

function isEmpty({ title, body }: Editor, rules: DraftRules): boolean {
  return isEmptyField(title, rules) && isEmptyField(body, rules)
}

function readImages(
  rules: DraftRules,
  body: HTMLElement | undefined,
  { text = '', images = [], imageKeys: pinned }: Partial<StagedSpec>,
) {
  const { uploadSigns } = rules
  const shows = (selector?: string) =>
    Boolean(body && selector && allVisible(body, selector, SHOWN).length > 0)
  const keys = body ? imageKeysIn(body, rules) : []
  const imageKeys = keys.filter(Boolean)
  // As rendered: without a break behind it, a marker would run into the next paragraph's digits.
  const markers = markersIn(body?.innerText ?? '', images)
  const pending = imageKeys.length < keys.length || shows(uploadSigns?.busy)
  const written = body && uploadSigns ? canonicalText(rules.textOf(body)) : ''
  const failed = shows(uploadSigns?.failed) || saysMoreThan(text, written, UPLOAD_FAILED)
  const shown = keys.map((key) => ({ key, loaded: true }))
  const settled = markers.length === 0 && !pending && !failed
  const complete = settled && areArticleImages(shown, { images, imageKeys: pinned })
  const uploaded = imageKeys.length
  return { complete, count: keys.length, markers, imageKeys, uploaded, pending, failed }
}
