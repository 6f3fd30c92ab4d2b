import type { Rectangle } from 'electron'

export interface WindowLayout extends Rectangle {
  minWidth: number
  minHeight: number
}

/** Where the main window belongs on a screen: its former place, moved and shrunk as far as needed. */
export function mainWindowLayout(workArea: Rectangle, previous?: Rectangle): WindowLayout {
  const width = Math.min(previous?.width ?? 1440, Math.max(1, workArea.width - 32))
  const height = Math.min(previous?.height ?? 960, Math.max(1, workArea.height - 32))
  const x = previous?.x ?? workArea.x + Math.floor((workArea.width - width) / 2)
  const y = previous?.y ?? workArea.y + Math.floor((workArea.height - height) / 2)
  return {
    x: clamp(x, workArea.x, workArea.x + workArea.width - width),
    y: clamp(y, workArea.y, workArea.y + workArea.height - height),
    width,
    height,
    minWidth: Math.min(900, width),
    minHeight: Math.min(600, height),
  }
}

function clamp(value: number, low: number, high: number): number {
  return Math.max(low, Math.min(value, high))
}
