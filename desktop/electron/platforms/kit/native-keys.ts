import type { InputEvent } from 'electron'
import type { PublishingWindow } from '../../publishing/window/window-contract.ts'

/** One real key, down and up. `prepareNativeInput` must have answered true just before. */
export function pressKey(
  { window }: Pick<PublishingWindow, 'window'>,
  keyCode: string,
  modifiers: InputEvent['modifiers'] = [],
): void {
  window.webContents.sendInputEvent({ type: 'keyDown', keyCode, modifiers })
  window.webContents.sendInputEvent({ type: 'keyUp', keyCode, modifiers })
}
