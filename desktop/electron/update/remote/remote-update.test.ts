/*
 * Runs RemoteUpdate with a DesktopUpdater and an in-process service, and checks when an ordered
 * update installs, waits, fails or is refused. Launching an installer only adds an entry to
 * `events`, so the order of authorising, fencing, launching and releasing can be compared as a
 * list. Receipts live on disk in `root`, so a second `start()` within one test plays the restart
 * of the same client, with `revision` as the build then installed. Tests steer a running client
 * through `blockReason`, `signedIn` and the service's update policy.
 */
import { randomUUID } from 'node:crypto'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { UpdateBlockReason } from '#bridge/update-channel.ts'
import { createDemoService, type DemoService } from '../../../../service/app.ts'
import {
  publishRelease,
  RELEASE_KEY_ID,
} from '../../../../service/families/desktop/desktop-updates.ts'
import { temporaryFolder } from '../../core/testing.ts'
import { DesktopUpdater } from '../desktop-updater.ts'
import { RemoteUpdate, type RemoteUpdateContext } from './remote-update.ts'

const OWNER = randomUUID()
const OLD = '0'.repeat(40)
const NEW = 'ab'.repeat(20)

let root: string
let service: DemoService
/** What happened, in order. */
let events: string[]
let blockReason: UpdateBlockReason | undefined
/** Whether the window that got the order is still signed in. */
let signedIn: boolean
let ends: (() => void)[]

beforeEach(async () => {
  root = temporaryFolder()
  service = createDemoService()
  service.store.updatePolicy.enabled = true
  events = []
  blockReason = undefined
  signedIn = true
  ends = []
  const installer = Uint8Array.from(Buffer.from('!<arch>\nnew'))
  await publishRelease(service.store, 'linux-x64-deb', {
    installer,
    version: '2.0.0',
    revision: NEW,
  })
})
afterEach(() => {
  // Stops the refresh timers and wakes jobs that still pause; otherwise they would run on into the
  // next test, which shares these variables.
  for (const end of ends) end()
})

interface Client {
  revision?: string
  confirm?: (signal: AbortSignal) => Promise<boolean>
  prepare?: () => Promise<void>
}

/** A client as it is after a start. */
async function start({ revision = OLD, confirm, prepare }: Client = {}) {
  const updater = new DesktopUpdater({
    root,
    apiBase: 'http://127.0.0.1:8787',
    installed: { revision, publishedAt: '2020-01-01T00:00:00Z', version: '1.0.0' },
    supported: true,
    channel: 'linux-x64-deb',
    confirm: async (_snapshot, signal) => confirm?.(signal) ?? false,
    launch: async (_path, silent) => void events.push(silent ? 'launch silently' : 'launch'),
    getBlockReason: () => blockReason,
    fetch: (url, init) => service.fetch(url, init),
    keys: { [RELEASE_KEY_ID]: await service.store.signer.publicKey(RELEASE_KEY_ID) },
  })
  // A waiting order looks again after 20 ms here instead of the default 5,000.
  const remote = new RemoteUpdate({
    updater,
    prepare: async () => {
      events.push('fence')
      await prepare?.()
    },
    release: () => events.push('release'),
    notify: async () => {},
    waitMs: 20,
  })
  ends.push(() => {
    remote.dispose()
    updater.dispose()
  })
  // `health` doesn't wait for the restored receipts as `accept` does, so a test that begins by
  // reading them needs this.
  await remote.ready
  return { updater, remote }
}

/**
 * Each call makes a new `commandId` and so a new order; to repeat an order, a test must pass the
 * same context twice.
 */
const order = (changes: Partial<RemoteUpdateContext> = {}): RemoteUpdateContext => ({
  commandId: randomUUID(),
  ownerId: OWNER,
  signal: new AbortController().signal,
  isCurrent: () => signedIn,
  authorize: async () => void events.push('authorize'),
  ...changes,
})

const stored = async () =>
  JSON.parse(await readFile(join(root, 'remote-update.json'), 'utf8')) as Record<string, unknown>[]
const reaches = (remote: RemoteUpdate, status: string) =>
  vi.waitFor(() => expect(remote.health(OWNER)?.status).toBe(status), 10_000)

test('an ordered update ends all work first, installs silently and is proved by the restart', async () => {
  const { updater, remote } = await start()
  const { commandId, ...context } = order()
  expect(await remote.accept('idle', { commandId, ...context })).toBe(true)
  // `accept` returns once the receipt is saved, and the work starts 100 ms later, so the file
  // still says 'accepted'.
  expect(await stored()).toMatchObject([{ commandId, mode: 'idle', status: 'accepted' }])
  expect(updater.snapshot().message).toBe('已收到管理员更新指令')
  await vi.waitFor(() => expect(events).toContain('launch silently'))
  // The owner is confirmed before the fence and again just before the launch, because the login
  // may change while work is being ended. No 'release' follows, as `run` leaves it out while the
  // updater is installing.
  expect(events).toEqual(['authorize', 'fence', 'authorize', 'launch silently'])
  expect(updater.installing).toBe(true)

  const { remote: updated } = await start({ revision: NEW })
  // The receipt was left at 'installing' with NEW as its target. Finding NEW installed turns it
  // into 'installed', which counts as progress 100.
  expect(updated.health(OWNER)).toMatchObject({
    commandId,
    status: 'installed',
    targetRevision: NEW,
    progress: 100,
    download: { trigger: 'remote', commandId, status: 'ready' },
  })
  expect(updated.health(randomUUID())).toBeUndefined()
  const { remote: later } = await start({ revision: 'cd'.repeat(20) })
  expect(later.health(OWNER)).toBeUndefined()
})

test('an installation that did not take place reads interrupted after the restart', async () => {
  const { remote } = await start()
  await remote.accept('force', order())
  await vi.waitFor(() => expect(events).toContain('launch silently'))
  const { remote: restarted } = await start()
  expect(restarted.health(OWNER)).toMatchObject({ status: 'interrupted', progress: 0 })
})

test('an order waits for the work of the client, unless a more urgent one replaces it', async () => {
  blockReason = 'publishing'
  const { remote } = await start()
  const idle = order()
  const urgent = order()
  await remote.accept('idle', idle)
  // `escalate` takes over only from an idle order whose status is 'waiting', which this one hasn't
  // reached.
  expect(await remote.accept('force', order())).toBe(false) // it still fetches the installer
  await reaches(remote, 'waiting')
  expect(remote.health(OWNER)).toMatchObject({ blockedReason: 'publishing' })
  expect(await remote.accept('force', order({ ownerId: randomUUID() }))).toBe(false)
  expect(await remote.accept('idle', order())).toBe(false)
  expect(events).toEqual([])
  // `blockReason` is still set, but 'force' skips that look. The paused job is woken and goes on
  // once this order is admitted.
  expect(await remote.accept('force', urgent)).toBe(true)
  await vi.waitFor(() => expect(events).toContain('launch silently'))
  // The urgent order takes over the same job and copies its `targetRevision`, so the release isn't
  // checked for again.
  expect(await stored()).toMatchObject([
    { commandId: idle.commandId, status: 'interrupted' },
    { commandId: urgent.commandId, mode: 'force', status: 'installing', targetRevision: NEW },
  ])
})

test('an order that was waiting goes on as soon as the client is free', async () => {
  blockReason = 'publishing'
  const { remote } = await start()
  await remote.accept('idle', order())
  await reaches(remote, 'waiting')
  blockReason = undefined
  await vi.waitFor(() => expect(events).toContain('launch silently'))
})

test('work that begins at the last moment makes an order wait again, not fail', async () => {
  const { remote } = await start()
  const authorize = vi.fn(async () => {})
  // Sets the block after `installIfFree` has looked for one but before it calls `installRemote`.
  // The job must then pause and try again, with no work ended so far.
  authorize.mockImplementationOnce(async () => void (blockReason = 'publishing'))
  await remote.accept('idle', order({ authorize }))
  await reaches(remote, 'waiting')
  expect(events).toEqual([])
  blockReason = undefined
  await vi.waitFor(() => expect(events).toEqual(['fence', 'launch silently']))
})

test('an order that arrives again is admitted again and carried out once', async () => {
  const { remote } = await start()
  const context = order()
  expect(await remote.accept('idle', context)).toBe(true)
  expect(await remote.accept('idle', context)).toBe(true)
  // A known `commandId` is answered from its receipt, with true only for the same owner and mode,
  // so this call doesn't reach `escalate`.
  expect(await remote.accept('force', context)).toBe(false)
  await vi.waitFor(() => expect(events).toContain('launch silently'))
  expect(await stored()).toHaveLength(1)
})

test('an open question to the user closes, and its release is not taken for declined', async () => {
  // Stays open until the signal aborts and then resolves to false, the same value as a user's no.
  const asked = vi.fn<(signal: AbortSignal) => Promise<boolean>>(
    (signal) => new Promise((resolve) => signal.addEventListener('abort', () => resolve(false))),
  )
  const { updater, remote } = await start({
    confirm: asked,
    prepare: () => Promise.reject(new Error('update-drain-timeout')),
  })
  const check = updater.check()
  await vi.waitFor(() => expect(asked).toHaveBeenCalledOnce())
  await remote.accept('idle', order())
  await check
  await vi.waitFor(() => expect(updater.remotePending).toBe(false))
  // A second question shows that the forced false was not kept as a refusal of this release.
  void updater.check()
  await vi.waitFor(() => expect(asked).toHaveBeenCalledTimes(2))
})

// The expected events show how far each order got. A rejected `authorize` stops it before the
// fence, leaving only 'release'; the other rows pass the fence but fail before the second
// `authorize`.
test.each<[string, Client, Partial<RemoteUpdateContext>, string[]]>([
  [
    'the work could not be ended',
    { prepare: () => Promise.reject(new Error('update-drain-timeout')) },
    {},
    ['authorize', 'fence', 'release'],
  ],
  [
    'the window signed out meanwhile',
    { prepare: async () => void (signedIn = false) },
    {},
    ['authorize', 'fence', 'release'],
  ],
  [
    'the login belongs to somebody else',
    {},
    { authorize: () => Promise.reject(new Error('session-ended')) },
    ['release'],
  ],
  [
    'the release was withdrawn meanwhile',
    { prepare: async () => void (service.store.updatePolicy.enabled = false) },
    {},
    ['authorize', 'fence', 'release'],
  ],
])('nothing is installed when %s', async (_why, client, context, expected) => {
  const { updater, remote } = await start(client)
  expect(await remote.accept('force', order(context))).toBe(true)
  // `run` marks the failure first, then calls `release` and `finish` without a pause, so once
  // 'release' is listed the status and `remotePending` are settled.
  await vi.waitFor(() => expect(events).toContain('release'))
  expect(events).toEqual(expected)
  expect(remote.health(OWNER)?.status).toBe('failed')
  expect([updater.installing, updater.remotePending]).toEqual([false, false])
})

test('an order without a release to install ends as current or failed', async () => {
  const { remote: current } = await start({ revision: NEW })
  expect(await current.accept('force', order())).toBe(true)
  await reaches(current, 'current')
  // The job is cleared together with 'release', which comes after the status. Without this wait
  // the next order could meet the old job and be refused.
  await vi.waitFor(() => expect(events).toEqual(['release']))
  service.store.updatePolicy.enabled = false
  expect(await current.accept('force', order())).toBe(true)
  await reaches(current, 'failed')
  await vi.waitFor(() => expect(events).toEqual(['release', 'release']))
})

test.each<[string, Partial<RemoteUpdateContext>]>([
  ['nobody waits for any more', { signal: AbortSignal.abort() }],
  ['came to a window that has signed out', { isCurrent: () => false }],
  ['names no proper user', { ownerId: 'user-1' }],
])('an order that %s is refused', async (_what, context) => {
  const { updater, remote } = await start()
  expect(await remote.accept('idle', order(context))).toBe(false)
  expect(updater.remotePending).toBe(false)
})

test('an order whose login ends while it is recorded is refused and stays interrupted', async () => {
  const { updater, remote } = await start()
  let questions = 0
  // `accept` asks first (1 < 2, true), then `admit` asks after the save (2 < 2, false). The
  // receipt is already on disk by then, so it has to be marked and saved again.
  expect(await remote.accept('idle', order({ isCurrent: () => ++questions < 2 }))).toBe(false)
  expect(await stored()).toMatchObject([{ status: 'interrupted' }])
  expect(updater.remotePending).toBe(false)
})

test('receipts that cannot be read stay as they are, and no order is taken', async () => {
  const file = join(root, 'remote-update.json')
  // Written before `start`, because the constructor begins reading the receipts. The entry makes
  // the restore fail, which blocks the instance before it can overwrite the file.
  await writeFile(file, '[{"commandId":"1"}]')
  const { remote } = await start()
  expect(await remote.accept('force', order())).toBe(false)
  expect(await readFile(file, 'utf8')).toBe('[{"commandId":"1"}]')
})
