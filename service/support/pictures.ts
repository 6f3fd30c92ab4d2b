import type { Bytes } from './bytes.ts'

// Large enough for every platform to take it as a cover.
const WIDTH = 480
const HEIGHT = 360
const SHADES = 16
const SIGNATURE = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]

/** A PNG of ripples on water in a colour of its own, so that demo images look different. */
export function drawRipples(seed: number): Bytes {
  const colour = [60 + ((seed * 53) % 80), 110 + ((seed * 29) % 50), 130 + ((seed * 17) % 50)]
  const palette = Array.from({ length: SHADES }, (_, shade) =>
    colour.map((channel) => channel + shade * 5),
  )
  const [centreX, centreY] = [(seed * 37) % WIDTH, (seed * 23) % HEIGHT]
  const shadeAt = (x: number, y: number) => {
    const [across, down] = [x - centreX, (y - centreY) * 1.6]
    const distance = Math.sqrt(across * across + down * down)
    return Math.round(((Math.sin(distance / 27) + 1) / 2) * (SHADES - 1))
  }
  const rows = Array.from({ length: HEIGHT }, (_row, y) => {
    const row = [0] // it is not filtered
    for (let x = 0; x < WIDTH; x += 2) row.push(shadeAt(x, y) * SHADES + shadeAt(x + 1, y))
    return row
  })
  return new Uint8Array(
    SIGNATURE.concat(
      // Four bits for each pixel, which name a colour of the palette.
      chunk('IHDR', [...uint32(WIDTH), ...uint32(HEIGHT), 4, 3, 0, 0, 0]),
      chunk('PLTE', palette.flat()),
      chunk('IDAT', store(rows)),
      chunk('IEND', []),
    ),
  )
}

function chunk(type: string, data: number[]): number[] {
  const content = Array.from(type, (letter) => letter.charCodeAt(0)).concat(data)
  return uint32(data.length).concat(content, uint32(crc32(content)))
}

/** A zlib stream with a block for each row, none of them compressed. */
function store(rows: number[][]): number[] {
  const stream = [0x78, 0x01]
  let [a, b] = [1, 0]
  for (const row of rows) {
    const [low, high] = [row.length & 0xff, row.length >> 8]
    stream.push(row === rows.at(-1) ? 1 : 0, low, high, low ^ 0xff, high ^ 0xff, ...row)
    for (const byte of row) {
      a = (a + byte) % 65_521
      b = (b + a) % 65_521
    }
  }
  return stream.concat(uint32(b * 65_536 + a))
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
