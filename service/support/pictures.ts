import type { Bytes } from './bytes.ts'

const WIDTH = 160
const HEIGHT = 120
const SHADES = 16
const SIGNATURE = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]

/** A small PNG of ripples on water in a colour of its own, so that demo images look different. */
export function drawRipples(seed: number): Bytes {
  const colour = [60 + ((seed * 53) % 80), 110 + ((seed * 29) % 50), 130 + ((seed * 17) % 50)]
  const palette = Array.from({ length: SHADES }, (_, shade) =>
    colour.map((channel) => channel + shade * 5),
  )
  const [centreX, centreY] = [(seed * 37) % WIDTH, (seed * 23) % HEIGHT]
  const rows = Array.from({ length: HEIGHT }, (_row, y) => [
    0, // this row is not filtered
    ...Array.from({ length: WIDTH }, (_pixel, x) => {
      const distance = Math.hypot(x - centreX, (y - centreY) * 1.6)
      return Math.round(((Math.sin(distance / 9) + 1) / 2) * (SHADES - 1))
    }),
  ])
  return new Uint8Array([
    ...SIGNATURE,
    // Eight bits for each pixel, which name a colour of the palette.
    ...chunk('IHDR', [...uint32(WIDTH), ...uint32(HEIGHT), 8, 3, 0, 0, 0]),
    ...chunk('PLTE', palette.flat()),
    ...chunk('IDAT', store(rows.flat())),
    ...chunk('IEND', []),
  ])
}

function chunk(type: string, data: number[]): number[] {
  const content = [...Array.from(type, (letter) => letter.charCodeAt(0)), ...data]
  return [...uint32(data.length), ...content, ...uint32(crc32(content))]
}

/** A zlib stream of one block that is not compressed. */
function store(data: number[]): number[] {
  const [low, high] = [data.length & 0xff, data.length >> 8]
  let [a, b] = [1, 0]
  for (const byte of data) {
    a = (a + byte) % 65_521
    b = (b + a) % 65_521
  }
  return [0x78, 0x01, 1, low, high, low ^ 0xff, high ^ 0xff, ...data, ...uint32(b * 65_536 + a)]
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
