import { isRecord } from '#bridge/shapes.ts'
import { listOf, text } from '../../contracts/readers.ts'

/** Whether a stored form has every field of the empty one, each with the same kind of value. */
export function hasFieldsOf<Form extends object>(empty: Form, stored: unknown): stored is Form {
  return (
    isRecord(stored) &&
    Object.entries(empty).every(([name, value]) =>
      Array.isArray(value) ? listOf(text())(stored[name]) : typeof stored[name] === typeof value,
    )
  )
}
