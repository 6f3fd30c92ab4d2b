import { hasOnlyKeys, isRecord, isText, isWhole, oneOf } from '#bridge/shapes.ts'
import { ensure, isTime, matches, pick, whole } from '../readers.ts'
import { CONTROL_OR_DELETE } from '../text-rules.ts'

/** Prefixes and suffixes, with which questions are varied. */

/** The words that a user typed, separated by commas or line breaks, each of them once. */
export function splitWords(typed: string): string[] {
  const words = typed.split(/[\r\n,，]+/u).map((word) => word.trim())
  return [...new Set(words)].filter((word) => word !== '')
}

function checkWord(value: unknown): string {
  const word = typeof value === 'string' ? value.trim() : ''
  ensure(
    isText(word, 1, 100) && !CONTROL_OR_DELETE.test(word) && !/[,，]/u.test(word),
    '每个词须为 1～100 字单行文本，不含逗号',
  )
  return word
}

export type AffixKind = 'prefix' | 'suffix'

/** The words of a request that adds some, from its member `prefixes` or `suffixes`. */
export function checkWordAdd(body: unknown, kind: AffixKind): string[] {
  const member = kind === 'prefix' ? 'prefixes' : 'suffixes'
  ensure(isRecord(body), '词库参数格式无效')
  ensure(hasOnlyKeys(body, [member]), '词库参数包含不支持的字段')
  const words = body[member]
  ensure(Array.isArray(words) && isWhole(words.length, 1, 200), '每次须添加 1～200 个词')
  return words.map(checkWord)
}

const ENTRY = {
  id: matches(/\S/u),
  source: oneOf(['manual', 'generated']),
  status: oneOf(['active']),
  createdAt: isTime,
}

export interface WordEntry {
  id: string
  word: string
  source: 'manual' | 'generated'
  status: 'active'
  createdAt: string
}

/** The member `field` of each entry holds its word. */
export function parseWordList(reply: unknown, field: AffixKind): WordEntry[] {
  const message = '词库响应格式无效'
  ensure(Array.isArray(reply), message)
  const entries = reply.map((entry): WordEntry => {
    ensure(isRecord(entry), '词库参数格式无效')
    return { ...pick(entry, ENTRY, message), word: checkWord(entry[field]) }
  })
  ensure(new Set(entries.map(({ id }) => id)).size === entries.length, message)
  return entries
}

/** How many of the words were new to the library. */
export function parseWordAddResult(reply: unknown): { added: number; skipped: number } {
  ensure(isRecord(reply), '词库参数格式无效')
  return pick(reply, { added: whole(0), skipped: whole(0) }, '词库保存响应格式无效')
}
