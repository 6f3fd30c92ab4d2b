import type { NativeImage, WebContents } from 'electron'
import { within } from '../core/time-limit.ts'
import type { AiAssistSkeleton, Annotation, AssistBox } from './assist-contract.ts'
import { callIsolated, type IsolatedPage } from '../core/isolated-world.ts'
import annotate from './page/annotate.page.ts?page'

const LONGEST_EDGE = 1280
const INTERMEDIATE_QUALITY = 68
const NATIVE_QUALITIES = [62, 48, 35]
const TARGET_JPEG_MAX_BYTES = 150 * 1024
const HARD_JPEG_MAX_BYTES = 195 * 1024
const MAX_MARKS = 80
const SMALLEST_MARK = 6
/** A window that was never painted may never answer. */
const CAPTURE_LIMIT_MS = 8000
const DRAWING_LIMIT_MS = 2000

export type CapturablePage = IsolatedPage & Pick<WebContents, 'capturePage'>

type Size = { width: number; height: number }

/**
 * The visible page as a JPEG, its sensitive regions black and its nodes numbered. Nothing when that
 * can't be had: a picture whose masks weren't drawn never gets out.
 */
export async function captureAnnotatedJpegBase64(
  page: CapturablePage,
  skeleton: AiAssistSkeleton,
  signal: AbortSignal,
): Promise<string | undefined> {
  try {
    const captured = await within(CAPTURE_LIMIT_MS, signal, page.capturePage())
    if (captured.isEmpty()) return undefined
    const image = scaledDown(captured)
    const drawing = placeOnImage(skeleton, image.getSize())
    const annotated = await draw(page, image, drawing, signal)
    return annotated ?? (drawing.masks.length > 0 ? undefined : encodePlain(image))
  } catch {
    return undefined
  }
}

function scaledDown(image: NativeImage): NativeImage {
  const { width, height } = image.getSize()
  const factor = LONGEST_EDGE / Math.max(width, height)
  if (factor >= 1) return image
  const scaled = (length: number) => Math.max(1, Math.round(length * factor))
  return image.resize({ width: scaled(width), height: scaled(height), quality: 'good' })
}

/** Whatever the screen's pixel density and the page's zoom are. */
function placeOnImage({ page: { viewport }, nodes, maskRects }: AiAssistSkeleton, size: Size) {
  const across = size.width / Math.max(1, viewport.width)
  const down = size.height / Math.max(1, viewport.height)
  const place = ({ x, y, width, height }: AssistBox): AssistBox => ({
    x: Math.round(x * across),
    y: Math.round(y * down),
    width: Math.round(width * across),
    height: Math.round(height * down),
  })
  const marks = nodes
    .filter(({ rect }) => Math.min(rect.width, rect.height) >= SMALLEST_MARK)
    .filter(({ rect }) => rect.x < viewport.width && rect.y < viewport.height)
    .slice(0, MAX_MARKS)
    .map(({ id, rect }) => ({ id, ...place(rect) }))
  return { ...size, marks, masks: maskRects.map(place) }
}

async function draw(
  page: IsolatedPage,
  image: NativeImage,
  drawing: Omit<Annotation, 'jpegBase64' | 'maxBytes'>,
  signal: AbortSignal,
): Promise<string | undefined> {
  if (drawing.marks.length + drawing.masks.length === 0) return undefined
  const jpegBase64 = image.toJPEG(INTERMEDIATE_QUALITY).toString('base64')
  const annotation: Annotation = { ...drawing, jpegBase64, maxBytes: TARGET_JPEG_MAX_BYTES }
  const drawn = await callIsolated(page, annotate, annotation, {
    limitMs: DRAWING_LIMIT_MS,
    signal,
  })
  if (typeof drawn !== 'string' || drawn.length <= 16) return undefined
  return Buffer.byteLength(drawn, 'base64') <= HARD_JPEG_MAX_BYTES ? drawn : undefined
}

function encodePlain(image: NativeImage): string | undefined {
  for (const quality of NATIVE_QUALITIES) {
    const isLast = quality === NATIVE_QUALITIES.at(-1)
    const jpeg = image.toJPEG(quality)
    if (jpeg.length <= (isLast ? HARD_JPEG_MAX_BYTES : TARGET_JPEG_MAX_BYTES)) {
      return jpeg.toString('base64')
    }
  }
  return undefined
}
