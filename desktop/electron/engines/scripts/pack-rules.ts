import { hasExactKeys, isRecord } from '#bridge/shapes.ts'

/** Never shown to anybody: a refused pack leaves the earlier scripts in force. */
export function failPack(): never {
  throw new Error('AI 网页适配包格式、签名或契约无效')
}

export function demand(holds: boolean): asserts holds {
  if (!holds) failPack()
}

/** An object of a pack, which holds all of these members and no other. */
export function exactMembers<Key extends string>(
  value: unknown,
  keys: readonly Key[],
): Record<Key, unknown> {
  demand(isRecord(value) && hasExactKeys(value, keys))
  return value
}
