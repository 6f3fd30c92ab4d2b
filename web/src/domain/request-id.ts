import { toHex } from './text/hex.ts'

/** Those under which nothing was sent yet. One from before a reload may have been. */
const unusedIds = new Set<string>()

/** A new random UUID: with it, a write can be sent again without happening twice. */
export function newRequestId(): string {
  // Browsers offer `randomUUID` only on secure origins, and the console is served on others too.
  const id = crypto.randomUUID?.() ?? composeUuid()
  unusedIds.add(id)
  return id
}

/** Uses the id. Answers whether nothing can have been sent under it before. */
export function takeFirstUse(id: string): boolean {
  return unusedIds.delete(id)
}

export function checkRequestId(value: unknown): string {
  if (typeof value === 'string' && /^[A-Za-z0-9][\w.:-]{7,127}$/u.test(value)) return value
  throw new Error('生成请求标识格式无效')
}

function composeUuid(): string {
  const hex = toHex(crypto.getRandomValues(new Uint8Array(16)))
  // Version 4 and the standard's variant have fixed bits; the variant's other two stay random.
  const variant = '89ab'[parseInt(hex.charAt(16), 16) % 4]
  return [
    hex.slice(0, 8),
    hex.slice(8, 12),
    `4${hex.slice(13, 16)}`,
    `${variant}${hex.slice(17, 20)}`,
    hex.slice(20),
  ].join('-')
}
