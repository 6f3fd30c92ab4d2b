import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { app, BrowserWindow } from 'electron'
import { afterAll, afterEach, beforeAll, vi } from 'vitest'
import { findTestBrowser } from '../../../tools/browsers.mjs'
import { externalBrowserUserAgent } from './outside-windows/external-browser-identity.ts'
import type { LoginAssistanceTools } from './binding/login-assistance.ts'

interface Sites {
  switches: readonly string[]
  close(): Promise<void>
}

/** Lets the tests of this file open real windows, for which these are all the sites there are. */
export function prepareWindows(startSites: () => Promise<Sites>): void {
  const profile = mkdtempSync(join(tmpdir(), 'vyr-windows-'))
  let running: Sites

  beforeAll(async () => {
    vi.stubEnv('VYR_CHROMIUM', findTestBrowser())
    running = await startSites()
    for (const option of running.switches) {
      const [, name = '', value] = /^--([^=]+)=?(.*)$/u.exec(option) ?? []
      app.commandLine.appendSwitch(name, value)
    }
    app.setPath('userData', profile)
    app.userAgentFallback = externalBrowserUserAgent(app.userAgentFallback) // as the client does
    app.on('window-all-closed', () => {}) // the application outlives each test's windows
    await app.whenReady()
  })

  afterEach(() => {
    for (const window of BrowserWindow.getAllWindows()) window.destroy()
  })

  afterAll(async () => {
    // The browser ends; this process belongs to the test runner.
    const ended = new Promise<void>((resolve) => {
      vi.spyOn(process, 'exit').mockImplementation(() => resolve() as never)
    })
    app.exit()
    await ended
    await running.close()
    rmSync(profile, { recursive: true })
  })
}

/** For login windows that are given no way to the service. */
export const UNUSED_ASSISTANCE: LoginAssistanceTools = {
  createSession: () => ({ canAttempt: () => false, consult: async () => undefined }),
  domSkeleton: '',
  hitPoint: '',
}

export function htmlReply(html: string): Response {
  return new Response(html, { headers: { 'content-type': 'text/html; charset=utf-8' } })
}
