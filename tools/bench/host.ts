import { randomBytes } from 'node:crypto'
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { rolldown } from 'rolldown'
import { createDemoService, type DemoService } from '../../service/app.ts'
import { publishRelease, RELEASE_KEY_ID } from '../../service/families/desktop/desktop-updates.ts'
import { listen } from '../../service/listen.ts'
import { Client } from '../../tests/client/client.ts'
import type * as Work from './work.ts'

const MB = 1024 * 1024

/** The longest time for which the host could do nothing else while the work went on. */
export async function longestPause(client: Client, work: () => Promise<unknown>): Promise<number> {
  await client.evaluate(() => {
    const { monitorEventLoopDelay } = process.getBuiltinModule('node:perf_hooks')
    const delays = monitorEventLoopDelay({ resolution: 5 })
    delays.enable()
    Object.assign(globalThis, { delays })
  })
  await work()
  return client.evaluate(() => {
    const { delays } = globalThis as unknown as { delays: { max: number; disable(): void } }
    delays.disable()
    // A delay counts from the last look, hence the resolution.
    return delays.max / 1e6 - 5
  })
}

/**
 * Begins to watch the host's memory; the answer tells how far it has grown at the most. The system's
 * own peak won't do: a process inherits it from its parent, and the bench holds whole videos.
 */
export async function watchMemory(client: Client): Promise<() => Promise<number>> {
  await client.evaluate(() => {
    const before = process.memoryUsage.rss()
    const watch = Object.assign(globalThis, { grownBytes: 0 })
    setInterval(() => {
      watch.grownBytes = Math.max(watch.grownBytes, process.memoryUsage.rss() - before)
    }, 10).unref()
  })
  return () => client.evaluate(() => Number(Reflect.get(globalThis, 'grownBytes')))
}

/** A client with a service of its own, and a folder for the files that it works with. */
export async function startClient(service: DemoService) {
  const folder = mkdtempSync(join(tmpdir(), 'vyr-bench-'))
  const { origin: apiBase, close } = await listen(service)
  const client = await Client.start({ api: apiBase })
  const end = async () => {
    await client.stop()
    await close()
    rmSync(folder, { recursive: true, force: true })
  }
  return { client, apiBase, folder, end }
}

/** The host's heaviest work, each with the longest pause that it caused. */
export async function* hostPauses(): AsyncGenerator<readonly [work: string, pauseMs: number]> {
  const service = createDemoService()
  const { client, apiBase, folder, end } = await startClient(service)
  try {
    const run = await loadWork(client, join(folder, 'work.cjs'))
    yield ['signing in', await longestPause(client, () => signIn(client))]

    const token = await client.page<string>(`localStorage.getItem('vyr_token')`)
    const accounts = [...service.store.accounts.values()]
    const ownerId = accounts.find(({ username }) => username === 'client')?.id
    await run('storeAccounts', { ownerId, count: 500 })
    const list = () => client.page(`vyrDesktop.auth.list(${JSON.stringify(token)})`)
    yield ['listing 500 accounts', await longestPause(client, list)]

    await run('openPage', { text: consoleScripts(), bytes: 100 * MB })
    const report = () => run('reportPage', { apiBase, ownerId, token })
    yield ['reporting a page of 100 MB', await longestPause(client, report)]

    const keys = await publishUpdate(service, 200 * MB)
    const fetchUpdate = () => run('fetchUpdate', { apiBase, keys })
    yield ['fetching an update of 200 MB', await longestPause(client, fetchUpdate)]
  } finally {
    await end()
  }
}

type Run = <Name extends keyof typeof Work>(
  name: Name,
  options: Parameters<(typeof Work)[Name]>[0],
) => Promise<void>

export async function loadWork(client: Client, file: string): Promise<Run> {
  const input = 'tools/bench/work.ts'
  const bundle = await rolldown({ input, platform: 'node', external: ['electron'] })
  await bundle.write({ file, format: 'cjs' })
  await bundle.close()
  return (name, options) =>
    client.evaluate(
      (_electron, call) => {
        const load = process.getBuiltinModule('node:module').createRequire(call.file)
        const work = load(call.file) as Record<string, (options: object) => Promise<void>>
        return work[call.name]?.(call.options)
      },
      { file, name, options },
    )
}

export async function signIn(client: Client): Promise<void> {
  await client.signIn('client')
  while ((await client.page('location.pathname')) === '/login') await sleep(50)
}

/** As hard to read and to pack as the pages of outside sites. */
function consoleScripts(): string {
  const folder = 'web/dist/assets'
  const scripts = readdirSync(folder).filter((name) => name.endsWith('.js'))
  return scripts.map((name) => readFileSync(join(folder, name), 'utf8')).join('\n')
}

/** Answers the keys that the release is signed with. */
async function publishUpdate(
  { store }: DemoService,
  bytes: number,
): Promise<Record<string, string>> {
  const installer = new Uint8Array(randomBytes(bytes))
  installer.set(Buffer.from('\x7fELF', 'latin1'))
  store.updatePolicy.enabled = true
  const release = { installer, version: '0.2.0', revision: 'b'.repeat(40) }
  await publishRelease(store, 'linux-x64-appimage', release)
  return { [RELEASE_KEY_ID]: await store.signer.publicKey(RELEASE_KEY_ID) }
}
