import { isRecord } from '#bridge/shapes.ts'
import { asObject, listFromReply, numberOr, textOr } from './readers.ts'

/** Readers for replies that are only shown: a missing or odd member gets its default. */

export type Readers = Readonly<Record<string, (value: unknown) => unknown>>
/** The object whose members these readers give. */
export type Read<R extends Readers> = { [Name in keyof R]: ReturnType<R[Name]> }

export const asText = (value: unknown): string => textOr(value, '')
export const asCount = (value: unknown): number => numberOr(value, 0)
export const asFlag = (value: unknown): boolean => value === true
export const textOrNull = (value: unknown): string | null => textOr(value, null)
export const numberOrNull = (value: unknown): number | null => numberOr(value, null)

/** A new object with every member that `readers` names. */
export function lenient<R extends Readers>(readers: R): (value: unknown) => Read<R> {
  return (value) => {
    const members = asObject(value)
    const entries = Object.entries(readers).map(([name, read]) => [name, read(members[name])])
    return Object.fromEntries(entries) as Read<R>
  }
}

/** A part whose absence means something, and so stays absent. */
export function lenientPart<R extends Readers>(
  readers: R,
): (value: unknown) => Read<R> | undefined {
  return (value) => (isRecord(value) ? lenient(readers)(value) : undefined)
}

/** The rows of a list. What is no record is left out. */
export function lenientList<R extends Readers>(readers: R): (value: unknown) => Read<R>[] {
  return (value) => (Array.isArray(value) ? value.filter(isRecord).map(lenient(readers)) : [])
}

/** Every entry of a list, also of one that the reply wraps. An odd entry reads like an empty one. */
export function eachOf<T>(read: (value: unknown) => T): (value: unknown) => T[] {
  return (value) => listFromReply(value).map((entry) => read(entry))
}
