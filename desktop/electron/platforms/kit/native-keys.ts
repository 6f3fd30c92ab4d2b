import { clickPage, type Point } from '../../accounts/outside-windows/page-input.ts'
import { parseBox } from '../../assist/assist-answers.ts'
import { contentArea } from '../../publishing/window/input/content-area.ts'
import type { PublishingWindow } from '../../publishing/window/window-contract.ts'

type Window = Pick<PublishingWindow, 'window'>

/** A real click that puts the caret into a field, at a point in the page's own pixels. */
export async function clickInto({ window }: Window, { x, y }: Point): Promise<void> {
  const { zoom } = contentArea(window)
  await clickPage(window.webContents, { x: Math.round(x * zoom), y: Math.round(y * zoom) })
}

/** The centre of a box that a page has named, in the window's pixels, if it lies inside the window. */
export function centreInWindow({ window }: Window, target: unknown): Point | undefined {
  const box = parseBox(target)
  if (!box || box.width <= 0 || box.height <= 0) return undefined
  const { width, height, zoom } = contentArea(window)
  const x = Math.round((box.x + box.width / 2) * zoom)
  const y = Math.round((box.y + box.height / 2) * zoom)
  return x > 0 && x < width && y > 0 && y < height ? { x, y } : undefined
}
