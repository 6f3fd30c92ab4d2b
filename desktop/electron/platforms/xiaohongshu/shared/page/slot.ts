/**
 * Every command evaluates its code anew, so what a page function remembers lives in a closure behind a
 * property of the isolated world. Once defined, it can be neither replaced nor removed.
 */

interface Slot<Handle> {
  readonly version: number
  readonly handle: Handle
}

/** "conflict" when the name holds anything else than a slot of this version. */
export function findSlot<Handle>(
  owner: object,
  name: string,
  version: number,
): Slot<Handle> | 'conflict' | undefined {
  const property = Object.getOwnPropertyDescriptor(owner, name)
  if (!property) return undefined
  const slot = property.value as Partial<Slot<Handle>> | undefined
  const isSealed = property.writable === false && !property.configurable && Object.isFrozen(slot)
  const isOurs = slot?.version === version && typeof slot.handle === 'function'
  return isSealed && isOurs ? (slot as Slot<Handle>) : 'conflict'
}

export function defineSlot(owner: object, name: string, slot: object): void {
  Object.defineProperty(owner, name, { value: Object.freeze(slot) })
}
