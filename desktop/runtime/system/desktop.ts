import { EventEmitter } from 'node:events'
import type * as Electron from 'electron'

/** What the rest of the desktop tells the client. Nothing happens there unless a test emits it. */

export const powerMonitor = new EventEmitter()

class Theme extends EventEmitter {
  readonly shouldUseHighContrastColors = false
  private source: Electron.NativeTheme['themeSource'] = 'system'

  get shouldUseDarkColors(): boolean {
    return this.source === 'dark'
  }

  get themeSource(): Electron.NativeTheme['themeSource'] {
    return this.source
  }

  set themeSource(source: Electron.NativeTheme['themeSource']) {
    this.source = source
    this.emit('updated')
  }
}

export const nativeTheme = new Theme()

let copied = ''

export const clipboard = {
  readText: async () => copied,
  writeText: async (text: string) => {
    copied = text
  },
  clear: () => {
    copied = ''
  },
} satisfies Partial<Electron.Clipboard>
