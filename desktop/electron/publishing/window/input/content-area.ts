import type { BrowserWindow } from 'electron'

type MeasuredWindow = Pick<BrowserWindow, 'getContentSize' | 'isMinimized' | 'webContents'>

const lastSizes = new WeakMap<object, readonly number[]>()

/**
 * Where a page can be clicked. A minimised window measures nothing, while its page keeps the layout that
 * it had.
 */
export function contentArea(window: MeasuredWindow): {
  width: number
  height: number
  zoom: number
} {
  const last = lastSizes.get(window)
  const size = last && window.isMinimized() ? last : window.getContentSize()
  lastSizes.set(window, size)
  const [width = 0, height = 0] = size
  return { width, height, zoom: window.webContents.getZoomFactor() }
}
