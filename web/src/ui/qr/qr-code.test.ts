import jsQR from 'jsqr'
import { expect, test } from 'vitest'
import { encodeQrMatrix, type QrMatrix } from './qr-code.ts'

/** Reads a symbol as a camera would see it, with its light frame. */
function readMatrix(matrix: QrMatrix): string | undefined {
  const scale = 4
  const side = (matrix.length + 8) * scale
  const pixels = new Uint8ClampedArray(side * side * 4).fill(255)
  for (let y = 0; y < side; y += 1) {
    for (let x = 0; x < side; x += 1) {
      const isDark = matrix[Math.floor(y / scale) - 4]?.[Math.floor(x / scale) - 4]
      if (isDark) pixels.fill(0, (y * side + x) * 4, (y * side + x) * 4 + 3)
    }
  }
  return jsQR(pixels, side, side)?.data
}

/** The bytes that each version holds, as the standard lists them. */
const CAPACITIES = [
  14, 26, 42, 62, 84, 106, 122, 152, 180, 213, 251, 287, 331, 362, 412, 450, 504, 560, 624, 666,
]

test('each version is used up to its last byte, and can be read', () => {
  const texts = CAPACITIES.map((length) => '0123456789abcdef'.repeat(42).slice(0, length))
  const matrices = texts.map(encodeQrMatrix)
  expect(matrices.map(({ length }) => (length - 17) / 4)).toEqual(
    CAPACITIES.map((_, index) => index + 1),
  )
  expect(matrices.map(readMatrix)).toEqual(texts)
})

test.each(['A', '秋'.repeat(222), 'snssdk1128://openplatform/share?title=护嗓🍂'])(
  '%s is read back',
  (text) => {
    expect(readMatrix(encodeQrMatrix(text))).toBe(text)
  },
)

test.each([
  ['QR 内容不能为空', ''],
  ['QR 内容长度超出编码上限（最大支持 Version 20-M）', 'a'.repeat(667)],
  ['QR 内容长度超出编码上限（最大支持 Version 20-M）', '秋'.repeat(223)],
])('%s', (message, text) => {
  expect(() => encodeQrMatrix(text)).toThrow(message)
})
