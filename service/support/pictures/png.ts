import type { Bytes } from '../bytes.ts'

const SIGNATURE = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]
/** Deflate's fixed codes for "repeat so many bytes", longest first, each with its number of bits. */
const REPEATS = [
  { length: 258, code: 0b1100_0101, bits: 8 },
  { length: 67, code: 0b001_0101_0000, bits: 11 },
  { length: 10, code: 0b000_1000, bits: 7 },
  { length: 3, code: 0b000_0001, bits: 7 },
]

/** A PNG in which each pixel names a colour of the palette; there may be 144 of them. */
export function encodePng(rows: readonly Uint8Array[], palette: readonly number[][]): Bytes {
  const size = [...uint32(rows[0]!.length), ...uint32(rows.length)]
  return new Uint8Array(
    SIGNATURE.concat(
      chunk('IHDR', [...size, 8, 3, 0, 0, 0]),
      chunk('PLTE', palette.flat()),
      chunk('IDAT', [0x78, 0x01].concat(deflate(rows), uint32(adler32(rows)))),
      chunk('IEND', []),
    ),
  )
}

function chunk(type: string, data: number[]): number[] {
  const content = Array.from(type, (letter) => letter.charCodeAt(0)).concat(data)
  return uint32(data.length).concat(content, uint32(crc32(content)))
}

/** Only runs of one colour are shortened. Browsers, where this runs too, compress only asynchronously. */
function deflate(rows: readonly Uint8Array[]): number[] {
  const bytes: number[] = []
  let written = 0
  const write = (code: number, bits: number) => {
    for (let bit = bits - 1; bit >= 0; bit -= 1, written += 1) {
      bytes[written >> 3] = (bytes[written >> 3] ?? 0) | (((code >> bit) & 1) << (written & 7))
    }
  }
  const writeByte = (byte: number) => write(0x30 + byte, 8)

  write(0b110, 3) // the last block, with fixed codes
  for (const row of rows) {
    writeByte(0) // it is not filtered
    for (let start = 0, end = 0; start < row.length; start = end) {
      const colour = row[start]!
      while (end < row.length && row[end] === colour) end += 1
      writeByte(colour)
      let left = end - start - 1
      for (const { length, code, bits } of REPEATS) {
        // Five zeros follow: what is repeated lies one byte back.
        for (; left >= length; left -= length) write(code << 5, bits + 5)
      }
      for (; left > 0; left -= 1) writeByte(colour)
    }
  }
  write(0, 7) // the block ends
  return bytes
}

function adler32(rows: readonly Uint8Array[]): number {
  let [a, b] = [1, 0]
  for (const row of rows) {
    b += a // for the filter's byte
    for (let x = 0; x < row.length; x += 1) {
      a += row[x]!
      b += a
    }
    a %= 65_521
    b %= 65_521
  }
  return b * 65_536 + a
}

function crc32(data: number[]): number {
  let crc = 0xffffffff
  for (const byte of data) {
    crc ^= byte
    for (let bit = 0; bit < 8; bit += 1) crc = (crc >>> 1) ^ (crc & 1 ? 0xedb88320 : 0)
  }
  return ~crc >>> 0
}

function uint32(value: number): number[] {
  return [value >>> 24, (value >>> 16) & 0xff, (value >>> 8) & 0xff, value & 0xff]
}
