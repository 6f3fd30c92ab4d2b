/** How the platform names a note and its pictures, and what a published note must hold. Host and page. */
import { isWellFormedText } from '#bridge/shapes.ts'
import { areDistinct } from '../../kit/lists.ts'
import { frozen, plainList, plainRecord } from './plain-data.ts'

export const MAX_CARDS = 48
export const MAX_TITLE_LENGTH = 1000
export const MAX_CAPTION_LENGTH = 10_000
export const MAX_FILE_ID_LENGTH = 2048

const FILE_ID_SEGMENT = /^[\w-][\w.-]*$/u

/** The baseline of a verification. It comes from the submission, never from a page that is verified. */
export interface XiaohongshuCreatorExpectation {
  readonly noteId: string
  readonly title: string
  readonly caption: string
  readonly declareAI: boolean
  /** The cards' file ids, in the order of the publish request. */
  readonly postedIds: readonly string[]
}

/** An immutable copy; undefined for anything that breaks a rule. */
export function readExpectation(value: unknown): XiaohongshuCreatorExpectation | undefined {
  const fields = plainRecord(value, ['noteId', 'title', 'caption', 'declareAI', 'postedIds'])
  const { noteId, title, caption, declareAI } = fields ?? {}
  const postedIds = readPostedIds(fields?.postedIds)
  if (!isNoteId(noteId) || !isTitle(title) || !isCaption(caption)) return undefined
  if (typeof declareAI !== 'boolean' || !postedIds) return undefined
  return frozen({ noteId, title, caption, declareAI, postedIds })
}

export function readPostedIds(value: unknown): string[] | undefined {
  const ids = plainList(value, MAX_CARDS)
  return ids?.length && ids.every(isFileId) && areDistinct(ids) ? ids : undefined
}

export function isNoteId(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z\d]{16,32}$/u.test(value)
}

export function isTitle(value: unknown): value is string {
  return isWellFormedText(value, MAX_TITLE_LENGTH) && value.trim() !== ''
}

export function isCaption(value: unknown): value is string {
  return isWellFormedText(value, MAX_CAPTION_LENGTH)
}

export function isFileId(value: unknown): value is string {
  return (
    isWellFormedText(value, MAX_FILE_ID_LENGTH) &&
    value.split('/').every((segment) => FILE_ID_SEGMENT.test(segment))
  )
}

/** A title or caption as it is compared with what a page shows: composed, with one kind of line break. */
export function comparableText(text: string): string {
  return text.normalize('NFC').replaceAll(/\r\n?/gu, '\n')
}
