/**
 * The contract suite: what the client relies on in its runtime, checked on whichever runtime this
 * program is started with. run.mjs starts it.
 */
import { setImmediate } from 'node:timers/promises'
import { before, test } from 'node:test'
import { app } from 'electron'
import { scenes } from './scenes.ts'

const SUITES = {
  application: () => import('./application.contract.ts'),
  cookies: () => import('./cookies.contract.ts'),
  requests: () => import('./requests.contract.ts'),
  'web-request': () => import('./web-request.contract.ts'),
  scheme: () => import('./scheme.contract.ts'),
  sessions: () => import('./sessions.contract.ts'),
  focus: () => import('./focus.contract.ts'),
  input: () => import('./input.contract.ts'),
  loading: () => import('./loading.contract.ts'),
  scripts: () => import('./scripts.contract.ts'),
  windows: () => import('./windows.contract.ts'),
}

app.setPath('userData', app.commandLine.getSwitchValue('profile'))

const scene = app.commandLine.getSwitchValue('scene')
if (scene) void scenes[scene]!()
else void runSuites()

async function runSuites(): Promise<void> {
  app.on('window-all-closed', () => {}) // between tests there is no window
  before(() => app.whenReady())
  const only = app.commandLine.getSwitchValue('only')
  for (const [name, load] of Object.entries(SUITES)) {
    if (!only || name === only) await load()
  }
  // Tests run in their order, so this one is the last.
  await test('every test has ended', () => {})
  // Node sums up when a process has nothing left to do, which a running application never says.
  process.emit('beforeExit', 0)
  await setImmediate()
  app.exit(Number(process.exitCode ?? 0))
}
