import { isPublishId, isSha256 } from '#bridge/identifiers.ts'
import { isText } from '#bridge/shapes.ts'
import { ensure, isBoolean, isCalendarDate } from '../readers.ts'
import { CONTROL_OR_DELETE } from '../text-rules.ts'

/** Readers of what all parts of a preflight reply are made of. Each kind has a message of its own. */

export const PREFLIGHT_INVALID = '素材信息格式无效'

export function readText(value: unknown, max: number): string {
  ensure(isText(value, 0, max) && !CONTROL_OR_DELETE.test(value), '发布预检文本无效')
  return value
}

export function readArticleId(value: unknown): string {
  ensure(isPublishId(value), '发布预检文章标识无效')
  return value
}

export function readDigest(value: unknown): string {
  ensure(isSha256(value), '发布预检摘要无效')
  return value
}

/** A day, or the empty text where none is known. */
export function readDate(value: unknown): string {
  ensure(value === '' || isCalendarDate(value), '发布预检日期无效')
  return value
}

export function readList<T>(value: unknown, max: number, read: (entry: unknown) => T): T[] {
  ensure(Array.isArray(value) && value.length <= max, '发布预检列表无效')
  return value.map(read)
}

/** What has issues isn't ready, and the other way round. */
export function readReady(value: unknown, issues: readonly unknown[]): boolean {
  ensure(isBoolean(value) && value === (issues.length === 0), '发布预检结果不一致')
  return value
}
