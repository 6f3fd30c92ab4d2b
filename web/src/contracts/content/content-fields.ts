import { isText, oneOf } from '#bridge/shapes.ts'
import { CONTENT_DIRECTIONS } from '../../domain/content.ts'
import { ensure } from '../readers.ts'
import { CONTROL } from '../text-rules.ts'

/**
 * Single fields of word libraries, writing commands and articles. Forms and replies share them: a
 * reader gives the trimmed text, or fails with a message that names the field by its label.
 */

export const isDirectionKey = oneOf(CONTENT_DIRECTIONS.map(({ key }) => key))

/** A name, a word or an identifier. */
export function readLine(value: unknown, label: string, max = 200): string {
  const line = trimText(value, CONTROL)
  ensure(isText(line, 1, max), `${label}须为 1～${max} 个字符的单行文本`)
  return line
}

/** A field of an article. Those that may be empty may also be missing. */
export function readField(
  value: unknown,
  label: string,
  min: number,
  max: number,
  refused = CONTROL,
): string {
  if (value === undefined && min === 0) return ''
  const field = fitText(value, min, max, refused)
  ensure(field !== undefined, `${label}须为 ${min}～${max} 个字符`)
  return field
}

/** The entries of a list that may be missing, each of them once. */
export function readDistinct(
  value: unknown,
  max: number,
  message: string,
  readEntry: (entry: unknown) => string,
): string[] {
  if (value === undefined) return []
  ensure(Array.isArray(value) && value.length <= max, message)
  return [...new Set(value.map(readEntry))]
}

/** The trimmed text, unless `refused` finds something in it. */
export function trimText(value: unknown, refused: RegExp): string | undefined {
  return typeof value === 'string' && !refused.test(value) ? value.trim() : undefined
}

/** The same within a length. White space at the ends counts for the upper bound only. */
export function fitText(
  value: unknown,
  min: number,
  max: number,
  refused: RegExp,
): string | undefined {
  const trimmed = trimText(value, refused)
  return isText(value, 0, max) && isText(trimmed, min, max) ? trimmed : undefined
}
