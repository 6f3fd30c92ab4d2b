import { EventEmitter } from 'node:events'
import type { BrowserWindow } from 'electron'
import { expect, test } from 'vitest'
import { loadPlatformPage } from './platform-page-load.ts'

test.each([
  ['a page that is there outlasts a picture that hangs', true],
  ['a page that never comes does not stay', false],
])('%s', async (_what, isThere) => {
  const webContents = new EventEmitter()
  const window = { webContents, loadURL: () => new Promise(() => {}) }
  const { signal } = new AbortController()
  const load = loadPlatformPage(window as unknown as BrowserWindow, 'https://editor.csdn.net/md', {
    signal,
    limitMs: 10,
  })
  if (isThere) webContents.emit('dom-ready')
  const outcome = await load.catch((error: Error) => error.name)
  expect(outcome).toBe(isThere ? undefined : 'TimeoutError')
})
