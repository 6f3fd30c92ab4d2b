import { spawn } from 'node:child_process'
import { dirname } from 'node:path'
import type * as Electron from 'electron'
import { settings } from '../settings.ts'

/** Hands addresses and files to the desktop. Without visible windows nobody would see them open. */
export const shell = {
  openExternal: async (url: string) => openOnDesktop(url),
  openPath: async (path: string) => {
    openOnDesktop(path)
    return ''
  },
  showItemInFolder: (path: string) => openOnDesktop(dirname(path)),
  beep: () => void process.stdout.write('\x07'),
} satisfies Partial<Electron.Shell>

function openOnDesktop(target: string): void {
  if (!settings.headed) return
  const opener = spawn('xdg-open', [target], { stdio: 'ignore', detached: true })
  opener.on('error', (error) => console.error(`Cannot open ${target}: ${error.message}`))
  opener.unref()
}
