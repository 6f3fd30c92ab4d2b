/*
 * Runs real windows against the shared `desktop` object, which plays the person, the other program
 * and the focus policy. Each test sets the scene on `desktop`, acts through the Electron API, and
 * compares what the host reports with what the page itself believes. Windows and typing are
 * cleared after each test, but the focus policy carries over, so the order of the tests matters.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { app, BrowserWindow } from 'electron'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { desktop, type FocusableWindow } from './desktop-focus.ts'

// What the desktop does on its own account; what the client can rely on stands in the contract.

const profile = mkdtempSync(join(tmpdir(), 'vyr-focus-'))
const FIELD = 'data:text/html,<input>'

beforeAll(async () => {
  app.setPath('userData', profile)
  app.on('window-all-closed', () => {}) // between tests there is no window
  await app.whenReady()
})

afterEach(() => {
  desktop.stopTyping()
  for (const window of BrowserWindow.getAllWindows()) window.destroy()
})

afterAll(async () => {
  // `process.exit` is replaced before `app.exit()` runs, so the test process survives, and the
  // profile is removed only once the exit has got that far.
  const ended = new Promise<void>((resolve) => {
    vi.spyOn(process, 'exit').mockImplementation(() => resolve() as never)
  })
  app.exit()
  await ended
  rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
})

const believes = ({ webContents }: BrowserWindow) =>
  webContents.executeJavaScript('document.hasFocus()')

test('another program keeps the focus until a person turns to a window', async () => {
  const window = new BrowserWindow()
  await window.loadURL(FIELD)
  expect([window.isFocused(), await believes(window)]).toEqual([true, true])

  desktop.bringOtherProgramToFront()
  window.show()
  window.webContents.focus()
  const another = new BrowserWindow()
  expect(BrowserWindow.getFocusedWindow()).toBeNull()
  // The host knows of the loss at once, but the page learns it later, hence the waiting.
  await vi.waitFor(async () => expect(await believes(window)).toBe(false))

  another.hide()
  expect(() => turnTo(another)).toThrow('Nobody sees')
  turnTo(window)
  expect([window.isFocused(), await believes(window)]).toEqual([true, true])
})

test('keys go to the window with the focus, and what the host sends to another is lost', async () => {
  const window = new BrowserWindow()
  const { webContents } = window
  await window.loadURL(FIELD)
  await webContents.executeJavaScript('document.querySelector("input").focus()')
  const written = () => webContents.executeJavaScript('document.querySelector("input").value')

  desktop.bringOtherProgramToFront()
  // Neither this text nor the `l` may arrive: one stray letter in the field and `/^y+$/` below
  // could never match.
  await webContents.insertText('lost')
  webContents.sendInputEvent({ type: 'char', keyCode: 'l' })
  desktop.typeAllTheTime(['y'])
  turnTo(window)
  await vi.waitFor(async () => expect(await written()).toMatch(/^y+$/u))
  expect(desktop.stopTyping().client[FIELD]).toBeGreaterThan(0)
})

test('a desktop may give the focus late, and not to a window that has gone meanwhile', async () => {
  desktop.bringOtherProgramToFront()
  // The delay is not taken back afterwards, so tests that expect the focus at once have to run
  // before this one.
  desktop.grantFocusAfter(50)
  const gone = new BrowserWindow()
  const heard = vi.fn()
  gone.on('focus', heard)
  const window = new BrowserWindow()
  // Both windows are still waiting for their 50 ms here; hiding this one has to cancel its
  // request, or `heard` would be called.
  gone.hide()
  expect(window.isFocused()).toBe(false)
  await vi.waitFor(() => expect(window.isFocused()).toBe(true))
  expect(heard).not.toHaveBeenCalled()
})

/**
 * Electron's type lacks members such as `address` and `press`, hence the cast. Tests run after the
 * module has loaded, so they can use this constant from above.
 */
const turnTo = (window: BrowserWindow) => desktop.turnTo(window as unknown as FocusableWindow)
