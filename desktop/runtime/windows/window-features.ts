import type * as Electron from 'electron'

type WindowOptions = Electron.BrowserWindowConstructorOptions

/** What a page may say about the window that it opens, unless the host has said it. */
export const NUMBERS = [
  'height',
  'innerHeight',
  'innerWidth',
  'left',
  'maxHeight',
  'maxWidth',
  'minHeight',
  'minWidth',
  'opacity',
  'top',
  'width',
  'x',
  'y',
]
export const OTHERS = [
  'acceptFirstMouse',
  'alwaysOnTop',
  'autoHideMenuBar',
  'backgroundColor',
  'backgroundMaterial',
  'center',
  'closable',
  'disableAutoHideCursor',
  'enableLargerThanScreen',
  'focusable',
  'frame',
  'fullscreenable',
  'hasShadow',
  'hiddenInMissionControl',
  'maximizable',
  'minimizable',
  'modal',
  'movable',
  'paintWhenInitiallyHidden',
  'roundedCorners',
  'show',
  'skipTaskbar',
  'tabbingIdentifier',
  'thickFrame',
  'title',
  'titleBarStyle',
  'transparent',
  'useContentSize',
  'vibrancy',
  'visualEffectState',
]
const FLAGS: Record<string, boolean> = {
  '': true,
  1: true,
  true: true,
  yes: true,
  0: false,
  false: false,
  no: false,
}

/** Reads the third argument of `window.open` as Electron does. */
export function parseWindowFeatures(features: string): WindowOptions {
  const options: Record<string, unknown> = {}
  for (const wish of features.split(',')) {
    const [name = '', value = ''] = wish.split('=').map((part) => part.trim())
    if (NUMBERS.includes(name)) options[name] = Number.parseInt(value, 10)
    else if (OTHERS.includes(name)) options[name] = FLAGS[value] ?? value
  }
  if ('left' in options) options.x = options.left
  if ('top' in options) options.y = options.top
  return options
}
