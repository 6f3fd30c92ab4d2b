/** The checks of single values that the console sends, and that stored plans hold. */
import { isPublishId } from '#bridge/identifiers.ts'
import { hasOnlyKeys, isRecord, isWhole } from '#bridge/shapes.ts'
import { sha256 } from '../../core/digest.ts'
import { publishFail } from '../publishing-error.ts'
import { MAX_MEMBERS } from './plan.ts'

export function digest(values: readonly unknown[]): string {
  return sha256(JSON.stringify(values))
}

export function failRequest(message: string): never {
  publishFail('INVALID_REQUEST', message)
}

export function failChanged(): never {
  publishFail('PLAN_CHANGED', '设置已变化，请刷新后再操作')
}

export function failResultPending(): never {
  publishFail(
    'PLAN_RESULT_PENDING',
    '上一轮入队结果尚未确认，请保留计划并先暂停；不会重新选择这批稿件',
  )
}

export function parseFields(value: unknown, keys: readonly string[]): Record<string, unknown> {
  return isRecord(value) && hasOnlyKeys(value, keys) ? value : failRequest('分组或周期计划参数无效')
}

export function parseName(value: unknown): string {
  const name = typeof value === 'string' && isOneLine(value) ? value.trim() : ''
  return name && name.length <= 80 ? name : failRequest('请填写1～80字的名称')
}

export function parseId(value: unknown): string {
  return isPublishId(value) ? value : failRequest('分组或计划标识无效')
}

export function parseVersion(value: unknown): number {
  return isWhole(value, 0) ? value : failRequest('设置版本无效')
}

export function parseAccountIds(value: unknown): string[] {
  return isIdList(value, MAX_MEMBERS) ? value : failRequest('请选择1～50个不同账号')
}

export function parseInstant(value: unknown): string {
  return isCanonicalInstant(value) ? value : failRequest('请填写有效的北京时间')
}

/** Exactly as `toISOString` writes it. */
export function isCanonicalInstant(value: unknown): value is string {
  if (typeof value !== 'string' || value.length !== 24) return false
  const time = new Date(value)
  return !Number.isNaN(time.getTime()) && time.toISOString() === value
}

export function isOneLine(text: string): boolean {
  return text.split('').every((unit) => unit >= ' ' && unit !== '\u007F')
}

/** One or more identifiers, each once. */
export function isIdList(value: unknown, limit: number): value is string[] {
  if (!Array.isArray(value) || !isWhole(value.length, 1, limit)) return false
  return Array.from(value).every(isPublishId) && isDistinct(value)
}

/** Objects with an `id` each of its own. */
export function isRowList(value: unknown, limit: number): value is Record<string, unknown>[] {
  if (!Array.isArray(value) || value.length > limit || !value.every(isRecord)) return false
  return isDistinct(value.map(({ id }) => id))
}

export function isDistinct(values: readonly unknown[]): boolean {
  return new Set(values).size === values.length
}
