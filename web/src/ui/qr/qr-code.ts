import { encodeCodewords, findQrVersion } from './qr-codewords.ts'
import { drawFormat, drawPatterns, type Patterns } from './qr-patterns.ts'
import { qrPenalty } from './qr-penalty.ts'

/** Rows of modules; a true one is dark. */
export type QrMatrix = boolean[][]

/**
 * The QR code of a text, as ISO/IEC 18004 defines it: bytes in UTF-8, error correction level M, up
 * to version 20. Whoever draws it adds four light modules on each side.
 */
export function encodeQrMatrix(text: string): QrMatrix {
  const bytes = new TextEncoder().encode(text)
  if (bytes.length === 0) throw new Error('QR 内容不能为空')
  const version = findQrVersion(bytes.length)
  const codewords = encodeCodewords(bytes, version)
  const patterns = drawPatterns(version)
  const modules = dataModules(patterns)
  // Up to seven modules remain that no codeword fills.
  if (Math.floor(modules.length / 8) !== codewords.length) {
    throw new Error('QR 数据容量位计数不一致')
  }

  const candidates = MASKS.map((isInverted, mask) => {
    const matrix = patterns.map((line) => line.map((isDark) => isDark ?? false))
    modules.forEach(([row, column], index) => {
      const bit = ((codewords[index >> 3] ?? 0) >> (7 - (index & 7))) & 1
      matrix[row]![column] = (bit === 1) !== isInverted(row, column)
    })
    drawFormat(matrix, mask)
    return matrix
  })
  const penalties = candidates.map(qrPenalty)
  return candidates[penalties.indexOf(Math.min(...penalties))]!
}

/** Which data modules each mask inverts. */
const MASKS: readonly ((row: number, column: number) => boolean)[] = [
  (row, column) => (row + column) % 2 === 0,
  (row) => row % 2 === 0,
  (_row, column) => column % 3 === 0,
  (row, column) => (row + column) % 3 === 0,
  (row, column) => (Math.floor(row / 2) + Math.floor(column / 3)) % 2 === 0,
  (row, column) => ((row * column) % 2) + ((row * column) % 3) === 0,
  (row, column) => (((row * column) % 2) + ((row * column) % 3)) % 2 === 0,
  (row, column) => (((row + column) % 2) + ((row * column) % 3)) % 2 === 0,
]

/**
 * The modules that are free for data, in the order in which it fills them: two columns at a time
 * from the right, upwards and downwards in turn.
 */
function dataModules(patterns: Patterns): [row: number, column: number][] {
  const side = patterns.length
  const modules: [number, number][] = []
  for (let pair = 0; pair < (side - 1) / 2; pair += 1) {
    const place = side - 1 - 2 * pair
    // Column 6 holds a timing pattern and belongs to no pair.
    const right = place > 6 ? place : place - 1
    for (let step = 0; step < side; step += 1) {
      const row = pair % 2 === 0 ? side - 1 - step : step
      for (const column of [right, right - 1]) {
        if (patterns[row]![column] === undefined) modules.push([row, column])
      }
    }
  }
  return modules
}
