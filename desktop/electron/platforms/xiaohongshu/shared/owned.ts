import { frozen } from './plain-data.ts'

interface Owned<Value> {
  /** Freezes the value all through and enters it. */
  make(value: Value): Value
  has(value: unknown): value is Value
}

/**
 * A register of the values that one module has proved. It goes by identity: no copy passes, and nothing
 * that was stored or sent. It keeps no value alive.
 */
export function owned<Value extends object>(): Owned<Value> {
  const made = new WeakSet<object>()
  return {
    make(value) {
      made.add(frozen(value))
      return value
    },
    has: (value): value is Value => made.has(value as object),
  }
}
