/**
 * Lenient reads of what a service, a page or a file has answered. None of them throws: what has
 * another form reads as empty, and the caller's checks decide whether that will do.
 */
import { isRecord } from '#bridge/shapes.ts'

/** Undefined for what is no JSON. */
export function findJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

export function membersOf(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {}
}

/** The member at the end of a path through objects, or undefined where the path breaks off. */
export function memberAt(value: unknown, ...path: string[]): unknown {
  return path.reduce<unknown>((part, key) => (isRecord(part) ? part[key] : undefined), value)
}

export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}

export function findText(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined
}

export function textOrEmpty(value: unknown): string {
  return findText(value) ?? ''
}

/** A part of an address or a cookie without its percent escapes; undefined when one is broken. */
export function percentDecoded(text: string): string | undefined {
  try {
    return decodeURIComponent(text)
  } catch {
    return undefined
  }
}

/** A text that holds more than white space. */
export function hasWords(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== ''
}

/** A text that can be read as a point in time. */
export function isInstant(value: unknown): value is string {
  return typeof value === 'string' && !Number.isNaN(Date.parse(value))
}
