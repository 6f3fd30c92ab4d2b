/** The strict reading of candidates and checkpoints: nothing computed, hidden or inherited counts. */
import { types } from 'node:util'
import { isWellFormedText } from '#bridge/shapes.ts'

export type FieldRules<Fields> = { [Name in keyof Fields]-?: (value: unknown) => boolean }

export function filledText(maxLength: number): (value: unknown) => boolean {
  return (value) => isWellFormedText(value, maxLength) && value.trim() !== ''
}

/** A copy of a plain record with exactly these members, in their order. Its lists are frozen copies. */
export function readPlainRecord(
  value: unknown,
  names: readonly string[],
): Record<string, unknown> | null {
  if (typeof value !== 'object' || value === null || types.isProxy(value)) return null
  const prototype: unknown = Object.getPrototypeOf(value)
  if (prototype !== Object.prototype && prototype !== null) return null
  const values = storedValues(value, names, names.length)
  if (!values) return null
  return Object.fromEntries(names.map((name, index) => [name, copyOfList(values[index])]))
}

/** Null for a list with holes or members of its own; anything but a list as it is. */
function copyOfList(value: unknown): unknown {
  if (!Array.isArray(value)) return value
  if (types.isProxy(value)) return null
  const items = storedValues(value, Object.keys(value), value.length + 1)
  const dense = Object.keys(value).every((key, index) => key === String(index))
  return items && dense ? Object.freeze(items) : null
}

function storedValues(value: object, names: readonly string[], ownKeys: number): unknown[] | null {
  if (Reflect.ownKeys(value).length !== ownKeys) return null
  const members = names.map((name) => Object.getOwnPropertyDescriptor(value, name))
  return members.every((member) => member && 'value' in member)
    ? members.map((member): unknown => member?.value)
    : null
}
