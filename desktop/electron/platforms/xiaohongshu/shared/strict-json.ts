import { isWellFormedText } from '#bridge/shapes.ts'
import { must, refuse } from './refused.ts'

/** Of a request or an answer, in UTF-16 units and in UTF-8 bytes. */
export const MAX_BYTES = 1_048_576

const MAX_DEPTH = 32
const MAX_VALUES = 30_000
const MAX_MEMBERS = 128
const MAX_NAME_LENGTH = 4096
const FORBIDDEN_NAMES = new Set(['__proto__', 'prototype', 'constructor'])
/** Of a text that is known to be JSON. Commas and colons tell nothing that the order doesn't. */
const TOKEN = /"[^"\\]*(?:\\.[^"\\]*)*"|[[\]{}]|[^\s"[\]{},:]+/gu

/** An object or list whose end hasn't come yet. A list has no names. */
interface Open {
  names?: Set<string>
  awaitsName: boolean
}

export function isBoundedText(value: unknown): value is string {
  return (
    typeof value === 'string' && value.length <= MAX_BYTES && Buffer.byteLength(value) <= MAX_BYTES
  )
}

/**
 * JSON that every reader reads alike. Of a name that stands twice, we might judge one value and the
 * platform use the other. Refuses with the given reason.
 */
export function strictJson(text: unknown, reason: string): unknown {
  must(isBoundedText(text) && isWellFormedText(text, MAX_BYTES), reason)
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    refuse(reason)
  }
  must(hasOneReading(text), reason)
  return value
}

function hasOneReading(text: string): boolean {
  const path: Open[] = []
  let values = 0
  for (const [token] of text.matchAll(TOKEN)) {
    const holder = path.at(-1)
    if (token === '}' || token === ']') {
      path.pop()
    } else if (holder?.names && holder.awaitsName) {
      if (!takeName(holder.names, JSON.parse(token))) return false
      holder.awaitsName = false
    } else {
      values += 1
      if (values > MAX_VALUES || path.length > MAX_DEPTH) return false
      if (holder) holder.awaitsName = true
      if (token === '{') path.push({ names: new Set(), awaitsName: true })
      else if (token === '[') path.push({ awaitsName: false })
      else if (!isSoundScalar(JSON.parse(token))) return false
    }
  }
  return true
}

function takeName(names: Set<string>, name: unknown): boolean {
  if (!isWellFormedText(name, MAX_NAME_LENGTH) || names.has(name) || FORBIDDEN_NAMES.has(name))
    return false
  return names.add(name).size <= MAX_MEMBERS
}

function isSoundScalar(value: unknown): boolean {
  if (typeof value === 'string') return isWellFormedText(value, MAX_BYTES)
  return typeof value !== 'number' || Number.isFinite(value)
}
