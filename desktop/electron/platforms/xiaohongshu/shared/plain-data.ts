/**
 * Strict readers for what a proof rests on. They answer copies and never run a getter, which could say
 * one thing to the check and another to whoever reads next. Host and page code use them alike.
 */
import { isUuid4 } from '#bridge/identifiers.ts'

const UUID_CHARACTERS = /^[\da-f-]{36}$/iu
const UUID_FORM = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/iu

/** A copy of an ordinary object that holds all required keys, may hold the optional ones, and no other. */
export function plainRecord<Key extends string>(
  value: unknown,
  required: readonly Key[],
  optional: readonly Key[] = [],
): Partial<Record<Key, unknown>> | undefined {
  if (!isPlainObject(value)) return undefined
  const allowed: readonly unknown[] = [...required, ...optional]
  const copy: Partial<Record<Key, unknown>> = {}
  for (const key of Reflect.ownKeys(value)) {
    const property = Object.getOwnPropertyDescriptor(value, key)
    if (!allowed.includes(key) || !property || !('value' in property)) return undefined
    copy[key as Key] = property.value
  }
  return required.every((key) => Object.hasOwn(copy, key)) ? copy : undefined
}

/** A copy of a list of at most `max` members, without holes or extra properties. */
export function plainList(value: unknown, max: number): unknown[] | undefined {
  if (!Array.isArray(value) || value.length > max) return undefined
  if (Reflect.ownKeys(value).length !== value.length + 1) return undefined
  const copy: unknown[] = []
  for (let index = 0; index < value.length; index += 1) {
    const property = Object.getOwnPropertyDescriptor(value, index)
    if (!property || !('value' in property)) return undefined
    copy.push(property.value)
  }
  return copy
}

/** Made by a literal or by `JSON.parse`, or without a prototype. */
export function isPlainObject(value: unknown): value is Record<string, unknown> {
  if (typeof value !== 'object' || value === null) return false
  const prototype: unknown = Object.getPrototypeOf(value)
  return prototype === null || prototype === Object.prototype
}

/** The stored value of an own property. One that is computed on access reads as absent. */
export function ownValue(holder: unknown, key: string): unknown {
  if (typeof holder !== 'object' || holder === null) return undefined
  return Object.getOwnPropertyDescriptor(holder, key)?.value
}

/** What names a source certificate in page commands: a version-4 UUID. */
export function isBindingId(value: unknown): value is string {
  return isUuid4(value)
}

/** As long as a UUID and of its characters, however they are grouped. */
export function hasUuidCharacters(text: string): boolean {
  return UUID_CHARACTERS.test(text)
}

/** Of any version. */
export function hasUuidForm(text: string): boolean {
  return UUID_FORM.test(text)
}

/** Makes plain data immutable all through. */
export function frozen<Value>(value: Value): Value {
  if (typeof value === 'object' && value !== null) Object.values(value).forEach(frozen)
  return Object.freeze(value)
}
