import { EventEmitter } from 'node:events'
import type * as Electron from 'electron'
import { commandLine } from '../app/command-line.ts'
import type { Browser } from '../chromium/browser.ts'
import { settings } from '../settings.ts'

type Display = Pick<
  Electron.Display,
  'id' | 'label' | 'bounds' | 'size' | 'workArea' | 'workAreaSize' | 'scaleFactor' | 'rotation'
>

const TASKBAR_HEIGHT = 40

/** The browser's own switch for people who want everything larger, which leaves them less room. */
const scaleFactor = (): number =>
  Number(commandLine.getSwitchValue('force-device-scale-factor')) || 1

/** What a browser without a display is told to believe in, in its own pixels. */
export const invisibleScreen = (): string =>
  `{1920x1080 workAreaBottom=${TASKBAR_HEIGHT * scaleFactor()}}`

function invisibleDisplay(): Display {
  const factor = scaleFactor()
  const size = { width: Math.round(1920 / factor), height: Math.round(1080 / factor) }
  const workAreaSize = { ...size, height: size.height - TASKBAR_HEIGHT }
  return {
    id: 1,
    label: '',
    bounds: { x: 0, y: 0, ...size },
    size,
    workArea: { x: 0, y: 0, ...workAreaSize },
    workAreaSize,
    scaleFactor: factor,
    rotation: 0,
  }
}

let displays: Display[] = []

/** Learns the displays, which the host may ask for at any time after the start without waiting. */
export async function readDisplays(browser: Browser): Promise<void> {
  if (!settings.headed) {
    // Only a page can be asked, and that would be one more to start.
    displays = [invisibleDisplay()]
    return
  }
  const { targetId } = await browser.root.send('Target.createTarget', {
    url: 'about:blank',
    background: true,
  })
  const { sessionId } = await browser.root.send('Target.attachToTarget', {
    targetId,
    flatten: true,
  })
  const { screenInfos } = await browser.session(sessionId).send('Emulation.getScreenInfos')
  await browser.root.send('Target.closeTarget', { targetId })
  displays = screenInfos
    .toSorted((one, other) => Number(other.isPrimary) - Number(one.isPrimary))
    .map((info, index) => {
      const size = { width: info.width, height: info.height }
      const workAreaSize = { width: info.availWidth, height: info.availHeight }
      return {
        id: index + 1,
        label: info.label,
        bounds: { x: info.left, y: info.top, ...size },
        size,
        workArea: { x: info.availLeft, y: info.availTop, ...workAreaSize },
        workAreaSize,
        scaleFactor: info.devicePixelRatio,
        rotation: info.orientation.angle,
      }
    })
}

/** Displays don't change by themselves here: a test emits the change and replaces the answer. */
class Screen extends EventEmitter {
  getAllDisplays(): Display[] {
    return [...displays]
  }

  getPrimaryDisplay(): Display {
    const [primary] = displays
    if (!primary) throw new Error("The 'screen' module can't be used before the app is ready")
    return primary
  }

  getCursorScreenPoint(): Electron.Point {
    return { x: 0, y: 0 }
  }

  getDisplayNearestPoint(point: Electron.Point): Display {
    return this.getDisplayMatching({ ...point, width: 0, height: 0 })
  }

  /** The display that shows most of the area, or else the one whose middle is closest to it. */
  getDisplayMatching(area: Electron.Rectangle): Display {
    const preference = ({ bounds }: Display): number =>
      overlap(bounds, area) || -distance(middle(bounds), middle(area))
    return this.getAllDisplays().reduce(
      (best, display) => (preference(display) > preference(best) ? display : best),
      this.getPrimaryDisplay(),
    )
  }
}

export const screen = new Screen()

function overlap(one: Electron.Rectangle, other: Electron.Rectangle): number {
  const width = Math.min(one.x + one.width, other.x + other.width) - Math.max(one.x, other.x)
  const height = Math.min(one.y + one.height, other.y + other.height) - Math.max(one.y, other.y)
  return Math.max(0, width) * Math.max(0, height)
}

const middle = ({ x, y, width, height }: Electron.Rectangle): Electron.Point => ({
  x: x + width / 2,
  y: y + height / 2,
})

const distance = (one: Electron.Point, other: Electron.Point): number =>
  Math.hypot(one.x - other.x, one.y - other.y)
