/**
 * Runs the contract suite: `node desktop/runtime/contract/run.mjs [SUITE]`, on our own runtime or on the
 * Electron that VYR_TEST_ELECTRON names.
 */
import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { rolldown } from 'rolldown'
import { ELECTRON_SETTINGS, findTestBrowser, TEST_ELECTRON } from '../../../tools/browsers.mjs'

const here = dirname(fileURLToPath(import.meta.url))
const only = process.argv[2]

const folder = mkdtempSync(join(tmpdir(), 'vyr-contract-'))
const profile = join(folder, 'profile')
mkdirSync(profile)

/**
 * @param {string} input
 * @param {string} file
 */
async function bundle(input, file) {
  const build = await rolldown({ input, platform: 'node', external: ['electron'] })
  await build.write({ file: join(folder, file), format: 'cjs', codeSplitting: false })
  await build.close()
}

/** @returns {Promise<number>} */
function run() {
  const suite = [
    join(folder, 'main.cjs'),
    `--profile=${profile}`,
    '--ozone-platform=x11', // as the client runs
    ...(only ? [`--only=${only}`] : []),
  ]
  const start = TEST_ELECTRON ? [] : ['--test-reporter=spec', '-r', join(here, '../register.cjs')]
  const child = spawn(TEST_ELECTRON ?? process.execPath, [...start, ...suite], {
    stdio: 'inherit',
    timeout: 900_000,
    env: {
      VYR_CHROMIUM: findTestBrowser(),
      ...process.env,
      ...ELECTRON_SETTINGS,
      VYR_RUNTIME: join(folder, 'electron.cjs'),
      VYR_RUNTIME_WAYLAND: '1',
    },
  })
  return new Promise((resolve) => child.once('exit', (code) => resolve(code ?? 1)))
}

try {
  await bundle(join(here, 'main.ts'), 'main.cjs')
  await bundle(join(here, '../electron.ts'), 'electron.cjs')
  process.exitCode = await run()
} finally {
  rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
}
