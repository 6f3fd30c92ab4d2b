import type { Annotation } from '../assist-contract.ts'
import { sensitiveRegions } from './skeleton/masks.ts'
import { viewportSize } from './skeleton/view.ts'

const QUALITIES = [0.65, 0.5, 0.38]
const RED = '#e11d48'
const LABEL_HEIGHT = 16
/** A call takes only so many arguments. */
const SLICE_BYTES = 8192

/** Answers the picture with its masks and marks, as base64. Nothing of it enters the document. */
export default async function annotate(annotation: Annotation): Promise<string | undefined> {
  const { jpegBase64, width, height, marks, masks, maxBytes } = annotation
  const bytes = Uint8Array.from(atob(jpegBase64), (character) => character.charCodeAt(0))
  // An image element would be subject to the page's content policy.
  const bitmap = await createImageBitmap(new Blob([bytes], { type: 'image/jpeg' }))
  const canvas = new OffscreenCanvas(width, height)
  const pen = canvas.getContext('2d')
  if (!pen) return undefined
  pen.drawImage(bitmap, 0, 0, width, height)
  bitmap.close()

  pen.fillStyle = '#000000'
  for (const mask of masks) pen.fillRect(mask.x, mask.y, mask.width, mask.height)
  maskLatecomers(pen)
  for (const mark of marks) drawMark(pen, mark)

  let jpeg: Blob | undefined
  for (const quality of QUALITIES) {
    jpeg = await canvas.convertToBlob({ type: 'image/jpeg', quality })
    if (jpeg.size <= maxBytes) break
  }
  return jpeg && toBase64(new Uint8Array(await jpeg.arrayBuffer()))
}

/** A challenge may have appeared or moved between the skeleton and the capture. */
function maskLatecomers(pen: OffscreenCanvasRenderingContext2D): void {
  const viewport = viewportSize()
  pen.scale(pen.canvas.width / viewport.width, pen.canvas.height / viewport.height)
  for (const { x, y, width, height } of sensitiveRegions()) pen.fillRect(x, y, width, height)
  pen.resetTransform()
}

function drawMark(
  pen: OffscreenCanvasRenderingContext2D,
  { id, x, y, width, height }: Annotation['marks'][number],
): void {
  const label = `#${id}`
  const labelTop = y >= LABEL_HEIGHT ? y - LABEL_HEIGHT : y
  pen.lineWidth = 2
  pen.font = 'bold 12px sans-serif'
  pen.strokeStyle = RED
  pen.strokeRect(x, y, width, height)
  pen.fillStyle = RED
  pen.fillRect(x, labelTop, Math.ceil(pen.measureText(label).width) + 6, LABEL_HEIGHT)
  pen.fillStyle = '#ffffff'
  pen.fillText(label, x + 3, labelTop + 12)
}

function toBase64(bytes: Uint8Array): string {
  let binary = ''
  for (let start = 0; start < bytes.length; start += SLICE_BYTES) {
    binary += String.fromCharCode(...bytes.subarray(start, start + SLICE_BYTES))
  }
  return btoa(binary)
}
