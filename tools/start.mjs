import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { findClientBrowser } from './browsers.mjs'
import { ensurePackages, main, root, run } from './setup.mjs'

const SERVICE = 'http://127.0.0.1:8787'
const DAY_MS = 24 * 60 * 60 * 1000

await main(async () => {
  await ensurePackages()
  console.log('Building…')
  await run('npm', ['run', 'build'])
  const client = await clientCommand()
  const service = process.env.VYR_API ? undefined : await startService()
  try {
    console.log(client.says)
    process.exitCode = await follow(client)
  } finally {
    service?.kill()
  }
})

/**
 * The client runs on Electron. Where its binary can't be had, our own stand-in shows the client on
 * the system's Chromium.
 */
async function clientCommand() {
  const args = process.argv.slice(2)
  const electron = await findElectron()
  if (electron) {
    return { program: electron, args: ['.', ...args], env: {}, says: 'VYR runs on Electron.' }
  }
  const browser = findClientBrowser()
  const display = process.platform !== 'linux' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY
  return {
    program: process.execPath,
    args: ['-r', './desktop/runtime/register.cjs', 'dist/desktop/main.cjs', ...args],
    env: { VYR_CHROMIUM: browser, ...(display ? { VYR_HEADED: '1' } : {}) },
    says:
      `VYR runs on ${browser}, since Electron's binary is not to be had here` +
      `${display ? '' : '; without a display its window stays invisible'}.`,
  }
}

async function findElectron() {
  if (process.env.VYR_NO_ELECTRON === '1') return undefined
  const folder = `${root}node_modules/electron/`
  const failed = `${root}.cache/no-electron`
  if (!existsSync(`${folder}path.txt`)) {
    // A failed download is tried again tomorrow, not at every start.
    if (existsSync(failed) && Date.now() - statSync(failed).mtimeMs < DAY_MS) return undefined
    console.log('Fetching Electron…')
    try {
      await run(process.execPath, [`${folder}install.js`])
    } catch {
      mkdirSync(`${root}.cache`, { recursive: true })
      writeFileSync(failed, '')
      return undefined
    }
  }
  return `${folder}dist/${readFileSync(`${folder}path.txt`, 'utf8')}`
}

/** The stand-in service, unless one is listening already. */
async function startService() {
  const found = await probeService()
  if (found === 'service') return undefined
  if (found === 'stranger') {
    throw new Error(`Another program listens on ${SERVICE}. End it, or name a service in VYR_API.`)
  }
  const service = spawn(process.execPath, ['dist/service/server.mjs'], {
    cwd: root,
    // Its channel to us tells it when we are gone, however we end.
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  })
  for (let tries = 0; (await probeService()) !== 'service'; tries++) {
    if (service.exitCode !== null || tries > 100) {
      service.kill()
      throw new Error('The stand-in service did not start.')
    }
    await new Promise((resolve) => setTimeout(resolve, 50))
  }
  return service
}

/** @returns {Promise<'service' | 'stranger' | 'nobody'>} */
async function probeService() {
  try {
    const reply = await fetch(`${SERVICE}/api/settings/platform-brand`, {
      signal: AbortSignal.timeout(2000),
    })
    const brand = /** @type {{ brandMark?: unknown } | null} */ (await reply.json())
    return typeof brand?.brandMark === 'string' ? 'service' : 'stranger'
  } catch (error) {
    const { cause } = /** @type {{ cause?: { code?: string } }} */ (error)
    return cause?.code === 'ECONNREFUSED' ? 'nobody' : 'stranger'
  }
}

/** @param {{ program: string, args: string[], env: NodeJS.ProcessEnv }} client
 * @returns {Promise<number>} */
function follow({ program, args, env }) {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      cwd: root,
      stdio: 'inherit',
      env: { ...process.env, ...env },
    })
    // The terminal interrupts both; we wait for the client to close its windows and its browser.
    const pass = () => child.kill('SIGTERM')
    process.on('SIGINT', () => {})
    process.on('SIGTERM', pass)
    child.once('error', reject)
    child.once('exit', (code) => resolve(code ?? 1))
  })
}
