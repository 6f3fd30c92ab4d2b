import { toHex } from './text/hex.ts'

/** The SHA-256 digest of a text's UTF-8 bytes. */
export async function sha256Hex(text: string): Promise<string> {
  const bytes = new TextEncoder().encode(text)
  // Browsers offer `subtle` only on secure origins, and the console is served on others too.
  if (!crypto.subtle) return toHex(sha256(bytes))
  return toHex(new Uint8Array(await crypto.subtle.digest('SHA-256', bytes)))
}

const PRIMES = Array.from({ length: 310 }, (_, index) => index + 2).filter((candidate, _, all) =>
  all.every((smaller) => smaller >= candidate || candidate % smaller !== 0),
)
const fraction = (root: number) => ((root % 1) * 2 ** 32) | 0
const INITIAL_STATE = PRIMES.slice(0, 8).map((prime) => fraction(Math.sqrt(prime)))
const ROUND_CONSTANTS = PRIMES.map((prime) => fraction(Math.cbrt(prime)))

/** The algorithm as FIPS 180-4 gives it, with its names. */
function sha256(message: Uint8Array): Uint8Array {
  const blocks = padded(message)
  const state = new DataView(new ArrayBuffer(32))
  let hash = INITIAL_STATE
  for (let offset = 0; offset < blocks.byteLength; offset += 64) {
    hash = compress(hash, schedule(blocks, offset))
  }
  hash.forEach((word, index) => state.setInt32(index * 4, word))
  return new Uint8Array(state.buffer)
}

function padded(message: Uint8Array): DataView {
  const blocks = new Uint8Array(Math.ceil((message.length + 9) / 64) * 64)
  blocks.set(message)
  blocks[message.length] = 0x80
  const view = new DataView(blocks.buffer)
  view.setBigUint64(blocks.length - 8, BigInt(message.length) * 8n)
  return view
}

function schedule(blocks: DataView, offset: number): number[] {
  const w = Array.from({ length: 16 }, (_, t) => blocks.getInt32(offset + t * 4))
  for (let t = 16; t < 64; t++) {
    const [before15, before2] = [w[t - 15]!, w[t - 2]!]
    const s0 = rotate(before15, 7) ^ rotate(before15, 18) ^ (before15 >>> 3)
    const s1 = rotate(before2, 17) ^ rotate(before2, 19) ^ (before2 >>> 10)
    w.push((w[t - 16]! + s0 + w[t - 7]! + s1) | 0)
  }
  return w
}

type Eight = [number, number, number, number, number, number, number, number]

function compress(hash: number[], w: number[]): number[] {
  let [a, b, c, d, e, f, g, h] = hash as Eight
  w.forEach((word, t) => {
    const s1 = rotate(e, 6) ^ rotate(e, 11) ^ rotate(e, 25)
    const choice = (e & f) ^ (~e & g)
    const t1 = h + s1 + choice + ROUND_CONSTANTS[t]! + word
    const s0 = rotate(a, 2) ^ rotate(a, 13) ^ rotate(a, 22)
    const majority = (a & b) ^ (a & c) ^ (b & c)
    ;[a, b, c, d, e, f, g, h] = [(t1 + s0 + majority) | 0, a, b, c, (d + t1) | 0, e, f, g]
  })
  return [a, b, c, d, e, f, g, h].map((word, index) => (word + hash[index]!) | 0)
}

function rotate(word: number, by: number): number {
  return (word >>> by) | (word << (32 - by))
}
