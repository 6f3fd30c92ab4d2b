/*
 * Runs the outbox of automatic reports against the demo service, with requests handed to it in
 * process, and checks what arrives, what waits and what is dropped. Each test gets its own folder,
 * service and login; start makes an outbox on that folder, so a second call stands for the next
 * run of the host and finds what the first one stored. Faults added to the service break chosen
 * requests. The outbox's time passes only when a test moves the shared clock, and in all but the
 * last test nothing is sent until a flush is called.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDemoService, type DemoService } from '../../../../service/app.ts'
import type { Fault } from '../../../../service/faults.ts'
import { signIn } from '../../../../service/testing.ts'
import { keyring, temporaryFolder } from '../../core/testing.ts'
import { AutomaticDiagnostics, type AutomaticDiagnosticsOptions } from './automatic-diagnostics.ts'
import { overFetch, pageFailureBundle } from '../testing.ts'

const WINDOW = 1
const REPORTS = 'POST /api/error-logs'
const BUNDLES = 'POST /api/error-logs/:id/bundle'

/**
 * The message is there to be dropped: its word 'secret', like the one in clientInfo.platform, is
 * what the first test looks for in the stored report.
 */
const failure = {
  kind: 'publishing',
  taskId: '7d9f0a52-3c1e-4b6a-9a8e-0f5b2d7c6e41',
  platformKey: 'zhihu',
  attempt: 2,
  stage: 'execution',
  platformStage: 'writing',
  code: 'ZH_FILL_FAILED',
  message: 'secret page text',
}
const outage = (path = '/api/auth/me') => ({
  kind: 'transport',
  channel: 'publishing',
  action: 'start',
  code: 'NETWORK_FAILURE',
  path,
})
/** Failures that differ. */
const failures = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ ...failure, attempt: index + 1 }))

let service: DemoService
let login: { ownerId: string; token: string }
let folder: string
/**
 * The outbox's clock, in milliseconds; start hands out a closure, so that a change reaches
 * outboxes already running.
 */
let now: number
let bundleRequests: Record<string, unknown>[]
const running: AutomaticDiagnostics[] = []

beforeEach(async () => {
  folder = temporaryFolder()
  now = Date.now()
  bundleRequests = []
  service = createDemoService()
  service.store.errorLogs.clear()
  const { user, token } = await signIn(service, 'client')
  login = { ownerId: user.id, token }
})
afterEach(() => {
  // splice empties the list as it hands it over, so no outbox is disposed of again after the next
  // test.
  for (const outbox of running.splice(0)) outbox.dispose()
})

/** The outbox of a host that has just started. */
function start(options: Partial<AutomaticDiagnosticsOptions> = {}): AutomaticDiagnostics {
  const outbox = new AutomaticDiagnostics({
    apiBase: 'http://127.0.0.1:8787',
    folder,
    encryption: keyring,
    detailFilters: {},
    clientInfo: { appVersion: '1.2.3', packaged: true, platform: '/home/secret' },
    fetch: overFetch((url, init) => {
      if (url.endsWith('/bundle')) {
        bundleRequests.push(JSON.parse(String(init.body)) as Record<string, unknown>)
      }
      return service.fetch(url, init)
    }),
    clock: () => now,
    schedule: false,
    ...options,
  })
  running.push(outbox)
  outbox.bind(WINDOW, login)
  return outbox
}

const received = () => [...service.store.errorLogs.values()]
const later = (minutes: number) => (now += minutes * 60_000)

test('a failure reaches the service once, in its fixed words and with nothing else', async () => {
  const outbox = start()
  await outbox.record(WINDOW, failure)
  await outbox.record(WINDOW, failure)
  // Two equal failures give one report; the third, an hour after it was sent, adds none either.
  expect(await outbox.flushForSender(WINDOW)).toBe(true)
  later(60)
  await outbox.record(WINDOW, failure)
  expect(await outbox.health(WINDOW)).toMatchObject({ pendingCount: 0, lastStatus: 'ok' })

  const [report, ...others] = received()
  expect(others).toEqual([])
  expect(report).toMatchObject({
    category: 'publishing',
    errorSummary: 'zhihu writing: ZH_FILL_FAILED',
    description: `客户端后台自动上报：zhihu writing: ZH_FILL_FAILED；任务 ${failure.taskId}；第 2 次执行`,
    clientInfo: { appVersion: '1.2.3', packaged: true, collectedAt: expect.any(String) },
  })
  expect(JSON.stringify(report)).not.toContain('secret')
})

test('the same trouble of the network is told again after ten minutes', async () => {
  const outbox = start()
  await outbox.record(WINDOW, outage())
  await outbox.record(WINDOW, outage())
  // Until now the two equal outages count as one; with ten minutes gone, a new one is a second
  // report.
  later(10)
  await outbox.record(WINDOW, outage())
  expect((await outbox.health(WINDOW))?.pendingCount).toBe(2)
})

test('automatic checks of one result are one report, whatever command began them', async () => {
  const outbox = start()
  for (const digit of ['1', '2']) {
    const commandId = `${digit.repeat(8)}-0000-4000-8000-000000000000`
    const details = { resultCheckTrigger: 'automatic', commandId }
    await outbox.record(WINDOW, { ...failure, details })
  }
  expect((await outbox.health(WINDOW))?.pendingCount).toBe(1)
})

test('a report whose answer was lost is sent again as the same report, also by the next host', async () => {
  // The service gets the report twice without its answer getting back, so the third post, from the
  // next host, is the first one that is confirmed.
  service.faults.add(REPORTS, { kind: 'reply-lost' }, 2)
  const outbox = start()
  await outbox.record(WINDOW, failure)
  expect(await outbox.flushForSender(WINDOW)).toBe(false)
  expect(await outbox.flushForSender(WINDOW)).toBe(false)
  outbox.dispose()
  // One file is left, and the failure's code can't be read in it.
  expect(
    readdirSync(folder).map((name) => readFileSync(join(folder, name)).includes('ZH_')),
  ).toEqual([false])

  expect(await start().flushForSender(WINDOW)).toBe(true)
  expect(received()).toHaveLength(1)
})

test('a host that is killed within an upload leaves the rest of it to the next one', async () => {
  const pageBundle = pageFailureBundle(4)
  const killed = start({
    fetch: overFetch((url, init) => {
      // The request is counted before it is made, so the third one is already met by the silence.
      // One part has arrived by then, the one with index 0.
      if (url.endsWith('/bundle')) bundleRequests.push({})
      // Nothing is heard any more once the first part has arrived.
      if (bundleRequests.length === 3) service.faults.add(BUNDLES, { kind: 'silent' })
      return service.fetch(url, init)
    }),
  })
  await killed.record(WINDOW, { ...failure, details: { pageBundle } })
  const cut = killed.flush()
  await vi.waitFor(() => expect(bundleRequests).toHaveLength(3))
  bundleRequests = []

  // The report itself has arrived and must not be posted again.
  service.faults.add(REPORTS, { kind: 'refused', status: 500 })
  // Asking for the status lets the new host go on at index 1. Had it posted the report again, the
  // 500 would have made this flush fail.
  expect(await start().flushForSender(WINDOW)).toBe(true)
  expect(bundleRequests.map(({ action, index }) => index ?? action)).toEqual([
    'status',
    1,
    2,
    3,
    'commit',
  ])
  expect(received().map(({ upload }) => upload?.stored?.data)).toEqual([pageBundle.data.join('')])
  expect(readdirSync(join(folder, 'page-bundles'))).toEqual([])
  // Disposing of the first host ends its unanswered request, so that its flush can be awaited and
  // nothing is left running.
  killed.dispose()
  await cut
})

test('a bundle that does not get through holds up no other report', async () => {
  const outbox = start()
  await outbox.record(WINDOW, { ...failure, details: { pageBundle: pageFailureBundle() } })
  await outbox.record(WINDOW, outage())
  service.faults.add(BUNDLES, { kind: 'refused', status: 503 }, Infinity)
  // This pass posts the first report, fails at its bundle and leaves the outage for the next pass.
  // A minute later the outage gets through although the bundle still fails.
  await outbox.flush()
  expect(received()).toHaveLength(1)
  later(1)
  await outbox.flush()
  expect(received()).toHaveLength(2)
  service.faults.clear()
  expect(await outbox.flushForSender(WINDOW)).toBe(true)
  expect(received()[0]?.upload?.stored).toBeDefined()
})

test('a bundle waits while the keyring is locked', async () => {
  await start().record(WINDOW, { ...failure, details: { pageBundle: pageFailureBundle() } })
  let unlocked = true
  const next = start({ encryption: { ...keyring, isEncryptionAvailable: () => unlocked } })
  // Makes the next host read its store before the keyring is locked.
  await next.health(WINDOW)
  unlocked = false
  expect(await next.flushForSender(WINDOW)).toBe(false)
  expect(await next.health(WINDOW)).toMatchObject({ lastStatus: 'bundle-unavailable' })
  unlocked = true
  expect(await next.flushForSender(WINDOW)).toBe(true)
  expect(received()[0]?.upload?.stored).toBeDefined()
})

test.each<[string, Fault]>([
  ['refuses the bundle for good', { kind: 'refused', status: 422 }],
  ['no longer has the report', { kind: 'refused', status: 404 }],
])('a bundle is given up when the service %s', async (_why, fault) => {
  const outbox = start()
  await outbox.record(WINDOW, { ...failure, details: { pageBundle: pageFailureBundle() } })
  service.faults.add(BUNDLES, fault)
  // The flush counts as done although the bundle never arrived; lastSuccessAt stays undefined.
  expect(await outbox.flushForSender(WINDOW)).toBe(true)
  expect(await outbox.health(WINDOW)).toMatchObject({ lastStatus: 'ok', lastSuccessAt: undefined })
})

test.each<[string, Fault, string]>([
  ['a breakdown', { kind: 'refused', status: 503 }, 'http-503'],
  ['an ended login', { kind: 'refused', status: 401 }, 'http-401'],
  ['a redirect', { kind: 'refused', status: 302 }, 'http-302'],
  ['a lost request', { kind: 'request-lost' }, 'network-error'],
  ['a page in place of the answer', { kind: 'garbled' }, 'invalid-ack'],
  ['an answer that names no report', { kind: 'garbled', text: '{"id":"new"}' }, 'invalid-ack'],
])('after %s a report waits, ever longer', async (_what, fault, lastStatus) => {
  // One fault for each of the eight rounds, so the flush after the loop is the first to succeed.
  service.faults.add(REPORTS, fault, 8)
  const outbox = start()
  await outbox.record(WINDOW, failure)
  const waits: number[] = []
  for (let attempt = 0; attempt < 8; attempt++) {
    await outbox.flush()
    const { retryAt = '', pendingCount, ...health } = (await outbox.health(WINDOW))!
    expect([health.lastStatus, pendingCount]).toEqual([lastStatus, 1])
    const wait = Date.parse(retryAt) - now
    waits.push(wait / 1000)
    // One millisecond before the retry time. A flush here must not post: it would use up one of
    // the eight faults and lengthen the wait, and the later rounds would no longer match.
    now += wait - 1
    await outbox.flush() // a moment too early
    now += 1
  }
  // Seconds, doubled after each failure and held at 300: after 160 would come 320.
  expect(waits).toEqual([5, 10, 20, 40, 80, 160, 300, 300])
  await outbox.flush()
  expect(await outbox.health(WINDOW)).toMatchObject({ lastStatus: 'ok', pendingCount: 0 })
})

test.each([400, 409, 413, 422])('a report refused with %i is not sent again', async (status) => {
  service.faults.add(REPORTS, { kind: 'refused', status })
  const outbox = start()
  await outbox.record(WINDOW, failure)
  // False although nothing is left waiting; the same failure recorded again is still known and
  // isn't queued a second time.
  expect(await outbox.flushForSender(WINDOW)).toBe(false)
  await outbox.record(WINDOW, failure)
  expect(await outbox.health(WINDOW)).toMatchObject({
    pendingCount: 0,
    lastStatus: `http-${status}`,
    lastSuccessAt: undefined,
  })
})

test('signing out ends the request under way; the next sign-in of the same user sends the report', async () => {
  service.faults.add(REPORTS, { kind: 'silent' })
  const requests: AbortSignal[] = []
  const outbox = start({
    fetch: overFetch((url, init) => {
      requests.push(init.signal!)
      return service.fetch(url, init)
    }),
  })
  // Two windows share one login, so the request may go on until both are detached.
  outbox.bind(2, login)
  await outbox.record(WINDOW, failure)
  const pass = outbox.flush()
  await vi.waitFor(() => expect(requests).toHaveLength(1))
  outbox.detach(2)
  expect(requests[0]?.aborted).toBe(false) // the other window is still signed in
  outbox.detach(WINDOW)
  expect(requests[0]?.aborted).toBe(true)
  await pass
  // With no one signed in at the window, the flush can't succeed, and the report stays.
  expect(await outbox.flushForSender(WINDOW)).toBe(false)

  const other = await signIn(service, 'client')
  outbox.bind(WINDOW, { ownerId: 'somebody-else', token: other.token })
  expect(await outbox.flushForSender(WINDOW)).toBe(true)
  expect(received()).toEqual([])
  // The owner decides, not the token: the same ownerId with a new token finds the report again.
  outbox.bind(WINDOW, { ownerId: login.ownerId, token: other.token })
  expect(await outbox.flushForSender(WINDOW)).toBe(true)
  expect(received()).toHaveLength(1)
})

test('a page that is still being captured follows in a report of its own', async () => {
  const outbox = start()
  const pageBundle = pageFailureBundle()
  // The promise is part of the details: the failure is recorded at once, and the page becomes a
  // second report when it resolves.
  const details = { pageBundlePending: Promise.resolve(pageBundle) }
  await outbox.record(WINDOW, { ...failure, details })
  await vi.waitFor(async () => expect((await outbox.health(WINDOW))?.pendingCount).toBe(2))
  expect(await outbox.flushForSender(WINDOW)).toBe(true)
  expect(received().map(({ errorSummary }) => errorSummary)).toEqual([
    'zhihu writing: ZH_FILL_FAILED',
    'zhihu 发布现场采集 · writing',
  ])
  expect(received()[1]?.upload?.stored?.data).toBe(pageBundle.data.join(''))
})

test('what was captured for one user is never reported for the next', async () => {
  const outbox = start()
  let finish: (bundle: unknown) => void = () => {}
  const pageBundlePending = new Promise((resolve) => (finish = resolve))
  await outbox.record(WINDOW, { ...failure, details: { pageBundlePending } })
  outbox.bind(WINDOW, { ownerId: 'somebody-else', token: 'another-token' })
  finish(pageFailureBundle())
  // Gives the callbacks of the resolved promise their turn; without this the count could be zero
  // just because nothing had run yet.
  await new Promise(setImmediate)
  expect((await outbox.health(WINDOW))?.pendingCount).toBe(0)
})

test('the newest 64 reports wait, and eight are sent at a time', async () => {
  const outbox = start()
  for (const input of failures(65)) await outbox.record(WINDOW, input)
  expect((await outbox.health(WINDOW))?.pendingCount).toBe(64)
  // False, as 56 of the 64 are still waiting.
  expect(await outbox.flushForSender(WINDOW)).toBe(false)
  expect(received()).toHaveLength(8)
  // Attempts run from 1 to 65; the oldest was pushed out by the last, so sending starts with
  // attempt 2.
  expect(received()[0]?.description).toContain('第 2 次执行')
})

test.each<[string, () => Partial<AutomaticDiagnosticsOptions>]>([
  ['the profile cannot be written', () => ({ folder: join(folder, 'file', 'outbox') })],
  [
    'the system has no keyring',
    () => ({ encryption: { ...keyring, isEncryptionAvailable: () => false } }),
  ],
])('reports still go out when %s', async (_why, options) => {
  // A plain file in the way: no folder can be made below it. The options are functions because
  // folder is set only before each test, after the table has been built.
  writeFileSync(join(folder, 'file'), '')
  const outbox = start(options())
  await outbox.record(WINDOW, { ...failure, details: { pageBundle: pageFailureBundle() } })
  expect(await outbox.health(WINDOW)).toMatchObject({ durable: false, pendingCount: 1 })
  expect(await outbox.flushForSender(WINDOW)).toBe(true)
  expect(received()[0]?.upload?.stored).toBeDefined()
  expect(readdirSync(folder)).toEqual(['file'])
})

test("another owner's file is not read, and replaced by the next report", async () => {
  const first = start()
  await first.record(WINDOW, failure)
  const [name = ''] = readdirSync(folder)
  const foreign = readFileSync(join(folder, name))
  first.bind(WINDOW, { ownerId: 'somebody-else', token: login.token })
  // Recorded under the second owner, this makes a second file with a name of its own.
  await first.record(WINDOW, outage())
  const other = readdirSync(folder).find((file) => file !== name)!
  first.dispose()
  // The first owner's bytes now lie under the second owner's file name.
  writeFileSync(join(folder, other), foreign)

  const next = start()
  next.bind(WINDOW, { ownerId: 'somebody-else', token: login.token })
  expect((await next.health(WINDOW))?.pendingCount).toBe(0)
  await next.record(WINDOW, outage())
  expect(readFileSync(join(folder, other))).not.toEqual(foreign)
})

test('reports go out by themselves while somebody is signed in', async () => {
  // Only these two are faked; the file work and the requests go on in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  try {
    const outbox = start({ schedule: true })
    service.faults.add(REPORTS, { kind: 'refused', status: 503 })
    await outbox.record(WINDOW, failure)
    await vi.advanceTimersByTimeAsync(1_000)
    await vi.waitFor(async () => expect((await outbox.health(WINDOW))?.lastStatus).toBe('http-503'))
    // Two clocks have to move: the outbox's own, past the wait of 5 seconds, and the faked timers
    // that wake it.
    later(1)
    await vi.advanceTimersByTimeAsync(5_000)
    await vi.waitFor(() => expect(received()).toHaveLength(1))
    // Once it has also been noted as sent.
    expect(await outbox.flushForSender(WINDOW)).toBe(true)
    expect(received()).toHaveLength(1)
  } finally {
    vi.useRealTimers()
  }
})
