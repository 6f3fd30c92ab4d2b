/** The fixed patterns of a QR symbol, row by row. What is undefined is free for data. */
export type Patterns = (boolean | undefined)[][]

/** Dark or light by the distance from the centre. A finder includes the light frame around it. */
const FINDER = [true, true, false, true, false]
const ALIGNMENT = [true, false, true]

export function drawPatterns(version: number): Patterns {
  const side = 4 * version + 17
  const patterns: Patterns = Array.from({ length: side }, () => Array(side).fill(undefined))
  drawSquares(patterns, 3, 3, FINDER)
  drawSquares(patterns, 3, side - 4, FINDER)
  drawSquares(patterns, side - 4, 3, FINDER)
  const centres = alignmentCentres(version)
  for (const row of centres) {
    for (const column of centres) {
      // Three of the places belong to the finders.
      if (patterns[row]![column] === undefined) drawSquares(patterns, row, column, ALIGNMENT)
    }
  }
  for (let place = 8; place < side - 8; place += 1) {
    patterns[6]![place] = place % 2 === 0
    patterns[place]![6] = place % 2 === 0
  }
  // Only keeps the room: every mask writes its own.
  drawFormat(patterns, 0)
  if (version >= 7) drawVersion(patterns, version)
  return patterns
}

/** Tells the reader twice that the error correction level is M, and which mask was used. */
export function drawFormat(patterns: Patterns, mask: number): void {
  const side = patterns.length
  // The level M is coded as two zeros before the mask.
  const format = appendRemainder(mask, 0x537) ^ 0x5412
  for (let bit = 0; bit < 15; bit += 1) {
    const isDark = ((format >> bit) & 1) === 1
    if (bit < 8) {
      patterns[bit < 6 ? bit : bit + 1]![8] = isDark
      patterns[8]![side - 1 - bit] = isDark
    } else {
      patterns[8]![bit === 8 ? 7 : 14 - bit] = isDark
      patterns[side - 15 + bit]![8] = isDark
    }
  }
  patterns[side - 8]![8] = true
}

function drawVersion(patterns: Patterns, version: number): void {
  const bits = appendRemainder(version, 0x1f25)
  for (let bit = 0; bit < 18; bit += 1) {
    const isDark = ((bits >> bit) & 1) === 1
    const near = Math.floor(bit / 3)
    const far = patterns.length - 11 + (bit % 3)
    patterns[far]![near] = isDark
    patterns[near]![far] = isDark
  }
}

function drawSquares(
  patterns: Patterns,
  row: number,
  column: number,
  darkness: readonly boolean[],
): void {
  const radius = darkness.length - 1
  for (let y = -radius; y <= radius; y += 1) {
    const line = patterns[row + y]
    for (let x = -radius; x <= radius; x += 1) {
      // A finder's frame reaches over the edge.
      if (!line || !(column + x in line)) continue
      line[column + x] = darkness[Math.max(Math.abs(x), Math.abs(y))]
    }
  }
}

/** The rows, and columns, of the centres: evenly from the far end, the rest left to the first gap. */
function alignmentCentres(version: number): number[] {
  if (version === 1) return []
  const last = 4 * version + 10
  const gaps = Math.floor(version / 7) + 1
  const gap = 2 * Math.ceil((last - 6) / gaps / 2)
  return [6, ...Array.from({ length: gaps }, (_, index) => last - index * gap)]
}

/** Appends the remainder of a BCH code, by which a reader corrects misread bits. */
function appendRemainder(value: number, generator: number): number {
  const width = bitLength(generator) - 1
  let rest = value << width
  while (bitLength(rest) > width) rest ^= generator << (bitLength(rest) - width - 1)
  return (value << width) | rest
}

function bitLength(value: number): number {
  return 32 - Math.clz32(value)
}
