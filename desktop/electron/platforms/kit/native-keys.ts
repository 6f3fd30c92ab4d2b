import type { InputEvent } from 'electron'
import { sendClick } from '../../publishing/window/input/native-input.ts'
import type { PublishingWindow } from '../../publishing/window/window-contract.ts'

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

/** A real click that puts the caret into a field, at a point in the page's own pixels. */
export function clickInto({ window }: Window, { x, y }: { x: number; y: number }): void {
  const page = window.webContents
  const zoom = page.getZoomFactor()
  page.focus()
  sendClick(page, { x: Math.round(x * zoom), y: Math.round(y * zoom) })
}

/** Into the focused field, as an input method would: editors take it for typing. */
export function insertText({ window }: Window, text: string): Promise<void> {
  return window.webContents.insertText(text)
}
