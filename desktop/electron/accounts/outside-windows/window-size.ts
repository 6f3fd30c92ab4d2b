import { screen, type Size } from 'electron'

interface WantedSize extends Size {
  minWidth?: number
  minHeight?: number
}

/** Leaves room for what a desktop draws around its windows. */
const MARGIN = 32

/**
 * As large as an outside site should get, but no larger than the screen: editors have their publish button
 * at the bottom.
 */
export function fittingSize(wanted: WantedSize): Required<WantedSize> {
  const { workAreaSize } = screen.getPrimaryDisplay()
  const width = Math.min(wanted.width, workAreaSize.width - MARGIN)
  const height = Math.min(wanted.height, workAreaSize.height - MARGIN)
  const { minWidth = 0, minHeight = 0 } = wanted
  return {
    width,
    height,
    minWidth: Math.min(minWidth, width),
    minHeight: Math.min(minHeight, height),
  }
}
