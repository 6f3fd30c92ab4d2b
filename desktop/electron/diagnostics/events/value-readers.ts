import { isRecord, isWhole, oneOf } from '#bridge/shapes.ts'

/** Answers the value as it may leave the computer, or undefined if it may not. */
export type ValueReader = (value: unknown) => unknown

const IDENTIFIER = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/iu

/** An identifier of the service in its one form. */
export function readIdentifier(value: unknown): string | undefined {
  return typeof value === 'string' && IDENTIFIER.test(value) ? value.toLowerCase() : undefined
}

export function accepted(test: (value: unknown) => boolean): ValueReader {
  return (value) => (test(value) ? value : undefined)
}

export const flag = accepted((value) => typeof value === 'boolean')

export function whole(min: number, max: number): ValueReader {
  return accepted((value) => isWhole(value, min, max))
}

export function word(words: readonly string[]): ValueReader {
  return accepted(oneOf(words))
}

export function form(pattern: RegExp): ValueReader {
  return accepted((value) => typeof value === 'string' && pattern.test(value))
}

/** The same reader for several fields. */
export function each(names: readonly string[], reader: ValueReader): Record<string, ValueReader> {
  return Object.fromEntries(names.map((name) => [name, reader]))
}

/** A new object with the fields that pass, in the order of their readers. */
export function pick(
  source: unknown,
  readers: Readonly<Record<string, ValueReader>>,
): Record<string, unknown> {
  const picked: Record<string, unknown> = {}
  if (!isRecord(source)) return picked
  for (const [name, reader] of Object.entries(readers)) {
    const value = reader(source[name])
    if (value !== undefined) picked[name] = value
  }
  return picked
}
