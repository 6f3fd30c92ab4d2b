import type { InputEvent } from 'electron'
import { parseBox } from '../../assist/assist-answers.ts'
import { isTimeUp, within } from '../../core/time-limit.ts'
import { sendClick } from '../../publishing/window/input/native-input.ts'
import type { PublishingWindow } from '../../publishing/window/window-contract.ts'

const INSERT_LIMIT_MS = 10_000

type Window = Pick<PublishingWindow, 'window'>

/** One real key, down and up. `prepareNativeInput` must have answered true just before. */
export function pressKey(
  { window }: Window,
  keyCode: string,
  modifiers: InputEvent['modifiers'] = [],
): void {
  window.webContents.sendInputEvent({ type: 'keyDown', keyCode, modifiers })
  window.webContents.sendInputEvent({ type: 'keyUp', keyCode, modifiers })
}

/**
 * Enter as a keyboard sends it. The browser breaks a line only for the character, and drops that
 * where the page has taken the key for itself.
 */
export function typeEnter({ window }: Window): void {
  for (const type of ['keyDown', 'char', 'keyUp'] as const) {
    window.webContents.sendInputEvent({ type, keyCode: 'Enter' })
  }
}

/** A real click that puts the caret into a field, at a point in the page's own pixels. */
export function clickInto({ window }: Window, { x, y }: { x: number; y: number }): void {
  const page = window.webContents
  const zoom = page.getZoomFactor()
  page.focus()
  sendClick(page, { x: Math.round(x * zoom), y: Math.round(y * zoom) })
}

/** The centre of a box that a page has named, in the window's pixels, if it lies inside the window. */
export function centreInWindow(
  { window }: Window,
  target: unknown,
): { x: number; y: number } | undefined {
  const box = parseBox(target)
  if (!box || box.width <= 0 || box.height <= 0) return undefined
  const [width = 0, height = 0] = window.getContentSize()
  const zoom = window.webContents.getZoomFactor()
  const x = Math.round((box.x + box.width / 2) * zoom)
  const y = Math.round((box.y + box.height / 2) * zoom)
  return x > 0 && x < width && y > 0 && y < height ? { x, y } : undefined
}

/**
 * Into the focused field, as an input method would: editors take it for typing. The browser never
 * answers once the document has gone, so only reading the field back tells whether the text arrived.
 */
export async function insertText(
  { browser, signal }: { browser: Window; signal: AbortSignal },
  text: string,
): Promise<void> {
  try {
    await within(INSERT_LIMIT_MS, signal, browser.window.webContents.insertText(text))
  } catch (error) {
    if (!isTimeUp(error)) throw error
  }
}
