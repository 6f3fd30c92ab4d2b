import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { rmSync, writeFileSync } from 'node:fs'
import { isAbsolute, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { claim, ensurePackages, main, root, run } from './setup.mjs'
import { relayComplaints } from './start/client-output.mjs'
import { findClientProgram } from './start/client-program.mjs'
import { findDisplayProblem } from './start/display.mjs'

/**
 * What the client is started into.
 * @typedef {{ api: string, switches: readonly string[], close: () => Promise<void> }} World
 */

const { VYR_API: realService, VYR_DESKTOP_USER_DATA: namedProfile } = process.env
/** A named folder may hold real logins, so the demo keeps to a folder of its own in it. */
const profile = realService ? namedProfile : join(namedProfile || `${root}.cache`, 'vyr-demo')
const profileKey = createHash('sha256')
  .update(profile ?? '')
  .digest('hex')
const lock = `${root}.cache/running-${profileKey.slice(0, 12)}`

await main(async () => {
  if (namedProfile && !isAbsolute(namedProfile)) {
    throw new Error(`VYR_DESKTOP_USER_DATA must be an absolute path, which ${namedProfile} is not.`)
  }
  if (!claim(lock)) {
    console.log('VYR is already running. For a second one, name a folder in VYR_DESKTOP_USER_DATA.')
    console.log(`If it is not, delete ${lock}.`)
    return
  }
  try {
    await start()
  } finally {
    rmSync(lock, { force: true })
  }
})

async function start() {
  await ensurePackages()
  console.log('Building…')
  await run('npm', ['run', 'build'])
  const displayProblem = await findDisplayProblem()
  const client = await findClientProgram({ visible: !displayProblem, demo: !realService })
  const world = await (realService ? enterRealWorld(realService) : enterDemo(!displayProblem))
  let browserConsole
  try {
    console.log(`The client runs on ${client.name}.`)
    if (displayProblem) console.log(`${displayProblem}, so the client's window stays invisible.`)
    if (!realService) {
      console.log(`See the brand's side in a browser: ${world.api}/`)
      console.log('Sign in there with the name user and the password vyr-demo.')
    } else if (displayProblem) {
      browserConsole = await serveConsole(world.api)
      console.log(`See the console in a browser: ${browserConsole.resolvedUrls?.local[0]}`)
    }
    console.log('Ctrl+C ends it.')
    process.exitCode = await follow(client, world)
  } finally {
    await browserConsole?.close()
    await world.close()
  }
}

/** @param {string} address
 * @returns {Promise<World>} */
async function enterRealWorld(address) {
  const { runnerImport } = await import('vite')
  /** @type {{ module: typeof import('../desktop/electron/core/service-origin.ts') }} */
  const { module } = await runnerImport(`${root}desktop/electron/core/service-origin.ts`)
  let api
  try {
    api = module.apiOrigin(address)
  } catch {
    throw new Error(
      'VYR_API must be an https:// address, or http:// on this computer, without a path.',
    )
  }
  console.log(`\nREAL MODE: the service at ${api}, the real platforms and engines.`)
  console.log('Sign in with your own name and password. What you publish is published.')
  return { api, switches: [], close: async () => {} }
}

/** @param {boolean} isVisible
 * @returns {Promise<World>} */
async function enterDemo(isVisible) {
  /** @type {typeof import('./start/demo.ts')} */
  const { startDemo } = await import(pathToFileURL(`${root}dist/demo/demo.mjs`).href)
  // The stand-ins remember nothing, so an earlier run's accounts and tasks would belong to nobody.
  if (profile) rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
  const demo = await startDemo(`${root}web/dist`)
  console.log('\nDEMO: stand-ins of the service and of the sites.')
  console.log('The client reaches no outside host, and every start begins anew.')
  if (isVisible) {
    console.log('Sign in with the name client and the password vyr-demo.')
    console.log('Then bind an account (账号授权), publish (托管发布) and ask an engine (VYR监控).')
  }
  return demo
}

/** @param {string} api */
async function serveConsole(api) {
  const { preview } = await import('vite')
  return preview({
    configFile: false,
    root: `${root}web`,
    preview: { proxy: { '^/(?:api|uploads|downloads)/': { target: api, changeOrigin: true } } },
  })
}

/** @param {import('./start/client-program.mjs').Program} client
 * @param {World} world */
async function follow({ program, args, env }, { api, switches }) {
  // Of two equal switches the later one counts, so no argument lifts the demo's.
  const child = spawn(program, [...args, ...process.argv.slice(2), ...switches], {
    cwd: root,
    stdio: ['inherit', 'inherit', 'pipe'],
    env: { ...process.env, ...env, VYR_API: api, VYR_DESKTOP_USER_DATA: profile },
  })
  relayComplaints(child.stderr)
  // It is the client that has the profile, even if this process should be killed.
  if (child.pid) writeFileSync(lock, String(child.pid))
  // The terminal interrupts both; we wait for the client to close its windows and its browser.
  process.on('SIGINT', () => {})
  // The console's server would end this process before the client.
  process.removeAllListeners('SIGTERM')
  process.on('SIGTERM', () => child.kill('SIGTERM'))
  const [code] = await once(child, 'exit')
  return typeof code === 'number' ? code : 1
}
