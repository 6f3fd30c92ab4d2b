/*
 * Checks that the browser goes away with the host process, whichever way that process ends. The
 * setup bundles the runtime and writes a small host script that requires it. Each case starts that
 * script with a profile of its own, waits for its output, sends a signal and looks in `/proc` for
 * browser processes that name the profile.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { rolldown } from 'rolldown'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { findTestBrowser } from '../../tools/browsers.mjs'

const folder = mkdtempSync(join(tmpdir(), 'vyr-host-end-'))
const host = join(folder, 'host.cjs')

beforeAll(async () => {
  const build = await rolldown({
    input: fileURLToPath(new URL('./electron.ts', import.meta.url)),
    platform: 'node',
  })
  await build.write({ file: join(folder, 'electron.cjs'), format: 'cjs' })
  await build.close()
  writeFileSync(
    host,
    `const { app, BrowserWindow } = require('./electron.cjs')
    app.setPath('userData', process.argv[2])
    app.whenReady().then(async () => {
      await new BrowserWindow().loadURL('data:text/html,<p>open</p>')
      process.on('SIGUSR2', () => process.exit(5))
      process.on('SIGWINCH', () => void Promise.reject(new Error('on purpose')))
      // Last, since the signal follows at once.
      process.stdout.write('open')
    })`,
  )
})

afterAll(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }))

test.each([
  ['is killed', 'SIGKILL'],
  ['is asked to end', 'SIGTERM'],
  ['ends itself without quitting', 'SIGUSR2'],
  ['leaves a failure to nobody', 'SIGWINCH'],
] as const)('no browser is left when the host %s', async (_end, signal) => {
  const profile = mkdtempSync(join(folder, 'profile-'))
  // The local name hides the global `process`, hence `globalThis` for the environment below.
  const process = spawn('node', [host, profile], {
    stdio: ['ignore', 'pipe', 'ignore'],
    env: { ...globalThis.process.env, VYR_CHROMIUM: findTestBrowser() },
  })
  // The script writes only after its page has loaded and its signal handlers are set, so the
  // signal can't come too early.
  await once(process.stdout, 'data')
  expect(browsersOf(profile)).not.toHaveLength(0)
  process.kill(signal)
  await once(process, 'exit')
  // The browser may outlive the host by a moment, so the check is repeated until it holds or times
  // out.
  await vi.waitFor(() => expect(browsersOf(profile)).toHaveLength(0))
})

/** The browser's processes, whose command lines name their profile. */
function browsersOf(profile: string): string[] {
  return readdirSync('/proc').filter((id) => {
    try {
      return readFileSync(`/proc/${id}/cmdline`, 'utf8').includes(`--user-data-dir=${profile}`)
    } catch {
      return false // not a process, or it has just ended
    }
  })
}
