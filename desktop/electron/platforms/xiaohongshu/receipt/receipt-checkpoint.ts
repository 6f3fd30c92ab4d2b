import { isSha256, isUuid4 } from '#bridge/identifiers.ts'
import { isRecord, isWellFormedText } from '#bridge/shapes.ts'
import {
  CheckpointFormat,
  signedAttempt,
  type CandidateFields,
} from '../../../publishing/checkpoints/checkpoint-format.ts'
import type { PreparedContent } from '../../../publishing/content/prepared-content.ts'
import { areDistinct } from '../../kit/lists.ts'
import { deriveXiaohongshuFinalFields } from '../final-form/final-fields.ts'
import {
  isNoteId,
  isTitle,
  MAX_TITLE_LENGTH,
  readPostedIds,
  type XiaohongshuCreatorExpectation,
} from '../shared/note-identity.ts'
import { ownValue, plainList } from '../shared/plain-data.ts'
import { NOTE_ORIGIN } from '../xiaohongshu-addresses.ts'

const MAX_STORED_CAPTION_LENGTH = 1000
const MAX_HTML_LENGTH = 6_000_000
const MAX_IMAGES = 20
const MAX_MARKER_LENGTH = 256

export type XiaohongshuReceiptCandidate = CandidateFields & XiaohongshuCreatorExpectation

export const XIAOHONGSHU_CHECKPOINTS = new CheckpointFormat<
  XiaohongshuReceiptCandidate,
  PreparedContent
>({
  version: 2,
  platformKey: 'xiaohongshu',
  name: 'Xiaohongshu',
  fields: {
    nonce: isUuid4,
    url: (url) => typeof url === 'string',
    noteId: isNoteId,
    title: isTitle,
    caption: (caption) => isWellFormedText(caption, MAX_STORED_CAPTION_LENGTH),
    declareAI: (declareAI) => typeof declareAI === 'boolean',
    postedIds: (ids) => readPostedIds(ids) !== undefined,
    contentHash: isSha256,
  },
  isConsistent: ({ url, noteId }) => url === `${NOTE_ORIGIN}/explore/${noteId}`,
  fitsClaim: ({ declareAI }, { task, article }) =>
    declareAI === task.declareAI && task.title === article.title,
  describes,
  signed: (record, { nonce, url, noteId, title, caption, declareAI, postedIds, contentHash }) => {
    const { task } = record.claim
    const attempt = [...signedAttempt(record), task.title, task.declareAI, record.imagePolicy]
    const note = [nonce, url, noteId, title, caption, declareAI, postedIds, contentHash]
    return ['receipt/xiaohongshu/2', ...attempt, ...note]
  },
})

/** The platform's cards are not the article's images, so their numbers are not compared. */
function describes(candidate: XiaohongshuReceiptCandidate, prepared: PreparedContent): boolean {
  if (!isRecord(prepared)) return false
  const { title, html } = prepared
  const markers = plainList(prepared.images, MAX_IMAGES)?.map((image) => ownValue(image, 'marker'))
  if (!isWellFormedText(title, MAX_TITLE_LENGTH) || !isWellFormedText(html, MAX_HTML_LENGTH))
    return false
  if (!markers || !markers.every(isMarker) || !areDistinct(markers)) return false
  try {
    const images = markers.map((marker) => ({ marker }))
    const derived = deriveXiaohongshuFinalFields({ title, html, images }, candidate.declareAI)
    return derived.title === candidate.title && derived.caption === candidate.caption
  } catch {
    return false
  }
}

function isMarker(value: unknown): value is string {
  return isWellFormedText(value, MAX_MARKER_LENGTH) && value !== ''
}
