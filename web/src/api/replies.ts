import { isRecord } from '#bridge/shapes.ts'
import { ensure } from '../contracts/readers.ts'

export function errorMessage(error: unknown, fallback = 'fail'): string {
  return error instanceof Error ? error.message : fallback
}

export function isNonEmptyString(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== ''
}

/** Reads a reply that has to be a list, entry by entry. */
export function parseEach<T>(
  parse: (entry: unknown) => T,
  message: string,
): (reply: unknown) => T[] {
  return (reply) => {
    ensure(Array.isArray(reply), message)
    return reply.map((entry) => parse(entry))
  }
}

/** The record of a reply that may hold it under a name or be it. */
export function unwrap(reply: unknown, name: string): unknown {
  return isRecord(reply) && name in reply ? reply[name] : reply
}
