/**
 * For each version from 1, at error correction level M: the codewords for data, the blocks into
 * which they are split, and the codewords that correct each block.
 */
const VERSIONS: readonly (readonly [data: number, blocks: number, correction: number])[] = [
  [16, 1, 10],
  [28, 1, 16],
  [44, 1, 26],
  [64, 2, 18],
  [86, 2, 24],
  [108, 4, 16],
  [124, 4, 18],
  [154, 4, 22],
  [182, 5, 22],
  [216, 5, 26],
  [254, 5, 30],
  [290, 8, 22],
  [334, 9, 22],
  [365, 9, 24],
  [415, 10, 24],
  [453, 10, 28],
  [507, 11, 28],
  [563, 13, 26],
  [627, 14, 26],
  [669, 16, 26],
]

/** The smallest version that holds so many bytes. */
export function findQrVersion(byteCount: number): number {
  const index = VERSIONS.findIndex(
    ([data], version) => 4 + countLength(version + 1) + byteCount * 8 <= data * 8,
  )
  if (index < 0) throw new Error('QR 内容长度超出编码上限（最大支持 Version 20-M）')
  return index + 1
}

/** The codewords of a symbol in the order in which they are drawn. */
export function encodeCodewords(bytes: Uint8Array, version: number): number[] {
  const [dataCount, blockCount, correctionCount] = VERSIONS[version - 1]!
  const data = encodeData(bytes, version, dataCount)
  const generator = generatorPolynomial(correctionCount)
  const shortLength = Math.floor(dataCount / blockCount)
  const firstLong = blockCount - (dataCount % blockCount)
  const blocks = Array.from({ length: blockCount }, (_, index) => {
    const start = index * shortLength + Math.max(0, index - firstLong)
    return data.slice(start, start + shortLength + (index < firstLong ? 0 : 1))
  })
  const corrections = blocks.map((block) => remainder(block, generator))
  return [...interleave(blocks), ...interleave(corrections)]
}

/** How many bits tell the number of bytes. */
function countLength(version: number): number {
  return version < 10 ? 8 : 16
}

function encodeData(bytes: Uint8Array, version: number, dataCount: number): number[] {
  const binary = (value: number, length: number) => value.toString(2).padStart(length, '0')
  const byteMode = '0100'
  const content = [...bytes].map((byte) => binary(byte, 8)).join('')
  const bits = byteMode + binary(bytes.length, countLength(version)) + content
  // Up to four zeros end the content, more of them fill up its last codeword.
  const ended = bits.padEnd(Math.min(bits.length + 4, dataCount * 8), '0')
  const data = ended.match(/.{1,8}/gu)!.map((byte) => parseInt(byte.padEnd(8, '0'), 2))
  const padding = Array.from({ length: dataCount - data.length }, (_, index) =>
    index % 2 === 0 ? 0xec : 0x11,
  )
  return [...data, ...padding]
}

/** The first of each list, the second of each, and so on. Some lists may end earlier. */
function interleave(lists: readonly number[][]): number[] {
  const longest = Math.max(...lists.map(({ length }) => length))
  return Array.from({ length: longest }, (_, index) =>
    lists.flatMap((list) => list.slice(index, index + 1)),
  ).flat()
}

/** The powers of 2 in the field of 256 elements that Reed-Solomon codes calculate in. */
const POWERS: number[] = [1]
while (POWERS.length < 255) {
  const doubled = POWERS.at(-1)! * 2
  POWERS.push(doubled < 256 ? doubled : doubled ^ 0x11d)
}

function multiply(a: number, b: number): number {
  if (a === 0 || b === 0) return 0
  return POWERS[(POWERS.indexOf(a) + POWERS.indexOf(b)) % 255]!
}

/** The product of (x - 2^i) for each i below the degree, highest power first. */
function generatorPolynomial(degree: number): number[] {
  return POWERS.slice(0, degree).reduce(
    (product, root) =>
      [...product, 0].map((factor, index) => factor ^ multiply(product[index - 1] ?? 0, root)),
    [1],
  )
}

function remainder(block: readonly number[], generator: readonly number[]): number[] {
  const rest = [...block, ...generator.slice(1).fill(0)]
  for (let index = 0; index < block.length; index += 1) {
    const factor = rest[index]!
    generator.forEach((term, offset) => {
      rest[index + offset]! ^= multiply(term, factor)
    })
  }
  return rest.slice(block.length)
}
