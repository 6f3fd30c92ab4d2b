import { isRecord } from '#bridge/shapes.ts'
import { ensure } from '../contracts/readers.ts'

export function errorMessage(error: unknown, fallback = 'fail'): string {
  return error instanceof Error ? error.message : fallback
}

/** An address that a link may lead to: a path of this site or a web address; else the empty text. */
export function safeHref(value: unknown): string {
  if (typeof value !== 'string') return ''
  const address = value.trim()
  if (address.startsWith('/') && !address.startsWith('//')) return address
  return parseWebAddress(address)?.href ?? ''
}

/** An absolute http or https address; anything else is none. */
export function parseWebAddress(address: string, base?: string): URL | undefined {
  try {
    const url = new URL(address, base)
    return ['http:', 'https:'].includes(url.protocol) ? url : undefined
  } catch {
    return undefined
  }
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
