import { isWellFormedText } from '#bridge/shapes.ts'
import { findJson } from '../../../core/foreign-data.ts'
import { isPlainObject } from '../shared/plain-data.ts'
import { must, refuse } from '../shared/refused.ts'

/** Of either body of the generation, in UTF-16 units and in bytes. */
export const MAX_BODY = 1024 * 1024
export const MAX_NUMBER = 1_000_000

const MAX_VALUES = 30_000
const MAX_DEPTH = 32
const MAX_KEYS = 64
const MAX_ITEMS = 5000
const FORBIDDEN_KEYS = ['__proto__', 'constructor', 'prototype']

/** Undefined for a text that is no JSON. */
export function tryJson(text: unknown): unknown {
  return typeof text === 'string' ? findJson(text) : undefined
}

/** Refuses with the given reason what is no sound JSON, and by its own what is too large to walk. */
export function boundedJson(text: unknown, reason: string): unknown {
  must(isWellFormedText(text, MAX_BODY) && Buffer.byteLength(text) <= MAX_BODY, reason)
  let values = 0
  const visit = (value: unknown, depth: number): void => {
    values += 1
    must(values <= MAX_VALUES && depth <= MAX_DEPTH, 'generation-budget-exceeded')
    if (!isSoundValue(value)) refuse(reason)
    if (typeof value !== 'object' || value === null) return
    for (const member of Object.values(value)) visit(member, depth + 1)
  }
  const root = tryJson(text)
  visit(root, 0)
  return root
}

/** A flat record of short values: room for styles and sizes, none for content. */
export function isMetadata(value: unknown, maxEntries = 32): boolean {
  if (!isPlainObject(value)) return false
  const entries = Object.entries(value)
  const isShort = (member: unknown) =>
    member === null ||
    typeof member === 'boolean' ||
    isNumberFrom(-MAX_NUMBER, member) ||
    isWellFormedText(member, 2048)
  return (
    entries.length <= maxEntries &&
    entries.every(([key, member]) => isWellFormedText(key, 128) && isShort(member))
  )
}

export function isNumberFrom(min: number, value: unknown): value is number {
  return typeof value === 'number' && value >= min && value <= MAX_NUMBER
}

function isSoundValue(value: unknown): boolean {
  if (typeof value === 'string') return isWellFormedText(value, MAX_BODY)
  if (typeof value === 'number') return Number.isFinite(value)
  if (Array.isArray(value)) return value.length <= MAX_ITEMS
  if (!isPlainObject(value)) return value !== undefined
  const keys = Object.keys(value)
  return keys.length <= MAX_KEYS && !keys.some((key) => FORBIDDEN_KEYS.includes(key))
}
