/*
 * Drives DesktopPresence against the demo service or a scripted fetch, and checks the bodies sent,
 * the health kept and the diagnostics reported. The helper queues answers: each post takes the
 * next one, and an empty queue acknowledges the heartbeat as recorded. Unless a test turns the
 * schedule on, heartbeats go out only when it calls refresh. Links made by the helper are
 * remembered in a shared list and disposed after the test, so no timer or login reaches the next
 * one.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createDemoService } from '../../../service/app.ts'
import { signIn } from '../../../service/testing.ts'
import type { HttpFetch } from '../core/http.ts'
import { DesktopPresence, type DesktopPresenceOptions } from './desktop-presence.ts'

const WINDOW = 1
const LOGIN = { ownerId: 'owner', token: 'console-token' }
const RECORDED = { recorded: true }

const running: DesktopPresence[] = []
afterEach(() => {
  vi.useRealTimers()
  // Taking the links out with splice leaves the list empty, so no later test disposes them a
  // second time.
  for (const link of running.splice(0)) link.dispose()
})

/** Heartbeats on request, to a service that answers as the test says. */
function presence(options: Partial<DesktopPresenceOptions> = {}) {
  // Bodies are parsed back from JSON, so a member that was undefined in the payload is absent
  // here.
  const sent: Record<string, unknown>[] = []
  const answers: (() => Response | Promise<Response>)[] = []
  const reports: unknown[] = []
  const nothing = (): undefined => undefined
  const fetch: HttpFetch = async (_url, init) => {
    sent.push(JSON.parse(init?.body as string) as Record<string, unknown>)
    // The answer is called only now, inside an async function, so one that throws rejects the
    // fetch just as a failed connection would.
    return (answers.shift() ?? (() => Response.json(RECORDED)))()
  }
  const link = new DesktopPresence({
    apiBase: 'https://service.example',
    clientInfo: { appVersion: '1.2.3', packaged: true, nodeVersion: '20' },
    fetch,
    // A diagnostic without details is kept as its bare code, which is how HEARTBEAT_RECOVERED
    // shows up below.
    onDiagnostic: (_windowId, { code, details }) => {
      reports.push(details ? [code, details] : code)
    },
    control: nothing,
    diagnostics: nothing,
    publishing: nothing,
    monitoring: nothing,
    monitorControl: nothing,
    queue: nothing,
    update: nothing,
    schedule: false,
    ...options,
  })
  running.push(link)
  return { link, sent, answers, reports }
}

test('the service records how a window and the host do, without what cannot be read in time', async () => {
  const service = createDemoService()
  const { token, user, deviceRegistration } = await signIn(service, 'client')
  const { link, reports } = presence({
    fetch: (url, init) => service.fetch(url, init),
    // The window id comes back as the attempt count, so attempt 1 in the stored control health
    // proves that the reader was asked about window 1.
    control: (windowId) => ({ state: 'connected', attempt: windowId, failureCount: 0 }),
    diagnostics: () => ({ pending: 2 }),
    publishing: async () => ({ enabled: true }),
    // A null reading is turned into undefined and so left out, without a diagnostic.
    monitoring: () => null,
    monitorControl: (_windowId, ownerId) => ({ ownerId }),
    // This promise never settles, so only the 20 ms limit below lets the heartbeat go out.
    queue: () => new Promise(() => {}),
    update: () => {
      throw new Error('unreadable')
    },
    healthTimeoutMs: 20,
    schedule: true,
  })
  link.bind(WINDOW, { ownerId: user.id, token })
  // The health is given only for the token that the window is bound with, so this also checks the
  // match.
  await vi.waitFor(() => expect(link.health(WINDOW, token)?.state).toBe('ok'))

  const { activity } = service.store.devices.get(deviceRegistration!.id)!
  // The heartbeat describes itself as pending with attempt 1 because the attempt is counted before
  // the body is built, while the outcome is settled after the reply. The Node version is missing
  // because the binding copies a fixed choice of client members.
  expect(activity).toEqual({
    clientInfo: { appVersion: '1.2.3', packaged: true },
    connection: {
      heartbeat: {
        state: 'pending',
        attempt: 1,
        failureCount: 0,
        lastAttemptAt: expect.any(String),
      },
      control: { state: 'connected', attempt: 1, failureCount: 0 },
    },
    diagnostics: { pending: 2 },
    publishing: { enabled: true },
    monitorControl: { ownerId: user.id },
  })
  const unreadable = ['HEARTBEAT_HEALTH_READ_FAILED', { connectionReason: 'health-read-failed' }]
  // One report is for the queue that timed out and one for the update that threw; the null from
  // monitoring causes none.
  expect(reports).toEqual([unreadable, unreadable])
})

test('a service that refuses newer members gets the heartbeat without them for a while', async () => {
  let now = Date.now()
  const { link, sent, answers } = presence({
    clock: () => now,
    publishing: () => 'packs',
    monitoring: () => 'packs',
    monitorControl: () => ({ paused: false, engines: [{ engine: 'qwen', aiVerdict: 'wall' }] }),
  })
  const refuse = () => new Response('unknown member', { status: 400 })
  // Three refusals use up the three reductions, so the fourth post meets the empty queue and is
  // recorded.
  answers.push(refuse, refuse, refuse)
  link.bind(WINDOW, LOGIN)
  expect(await link.refresh(WINDOW)).toBe(true)
  // Each call empties the list, so it shows only what went out since the last call.
  const bodies = () =>
    sent.splice(0).map(({ publishing, monitoring, monitorControl }) => ({
      publishing,
      monitoring,
      monitorControl,
    }))
  const engines = [{ engine: 'qwen', aiVerdict: 'wall' }]
  const whole = {
    publishing: 'packs',
    monitoring: 'packs',
    monitorControl: { paused: false, engines },
  }
  // The steps build on each other: first the AI verdict goes, then monitorControl as a whole, then
  // monitoring too.
  expect(bodies()).toEqual([
    whole,
    { ...whole, monitorControl: { paused: false, engines: [{ engine: 'qwen' }] } },
    { publishing: 'packs', monitoring: 'packs' },
    { publishing: 'packs' },
  ])

  // The second window has a login of its own but shares the sender, so it starts without both
  // suppressed members and needs just one post.
  link.bind(2, { ...LOGIN, token: 'another-token' })
  await link.refresh(2)
  // Suppression ends when the clock reaches the limit, not after it, so exactly 30 minutes is
  // enough for the whole form to return.
  now += 30 * 60_000
  await link.refresh(2)
  expect(bodies()).toEqual([{ publishing: 'packs' }, whole])
})

test.each<[string, () => Response, object]>([
  [
    'a refusal',
    () => new Response(null, { status: 401 }),
    { reason: 'http-rejected', failurePhase: 'request', httpStatus: 401 },
  ],
  [
    'an answer that says neither yes nor no',
    () => Response.json({ recorded: false }),
    { reason: 'invalid-ack', failurePhase: 'ack' },
  ],
  [
    'no answer',
    () => {
      throw new Error('net::ERR_CONNECTION_REFUSED')
    },
    { reason: 'connection-refused', failurePhase: 'request' },
  ],
])('%s counts as a failure until the next success', async (_what, answer, failure) => {
  // With the clock fixed at 0 the times are exact: the first failure waits 5000 * 2 ** 0 ms, which
  // puts retryAt at 5 seconds.
  const { link, answers, reports } = presence({ clock: () => 0 })
  link.bind(WINDOW, LOGIN)
  answers.push(answer)
  expect(await link.refresh(WINDOW)).toBe(false)
  const time = new Date(0).toISOString()
  expect(link.health(WINDOW)).toEqual({
    state: 'retrying',
    attempt: 1,
    failureCount: 1,
    lastAttemptAt: time,
    lastFailureAt: time,
    retryAt: new Date(5_000).toISOString(),
    ...failure,
  })
  // A request by hand doesn't wait for retryAt, so the second attempt goes out although the clock
  // stands still.
  expect(await link.refresh(WINDOW)).toBe(true)
  // Success replaces the health instead of merging into it, so the reason, phase, status and
  // failure times are gone.
  expect(link.health(WINDOW)).toEqual({
    state: 'ok',
    attempt: 2,
    failureCount: 0,
    lastAttemptAt: time,
    lastSuccessAt: time,
  })
  expect(reports).toEqual([['HEARTBEAT_FAILED', expect.anything()], 'HEARTBEAT_RECOVERED'])
})

test('a device that the service doesn’t know keeps telling, but nothing counts as recorded', async () => {
  const { link, answers, reports } = presence()
  answers.push(() => Response.json({ recorded: false, reason: 'device-unregistered' }))
  link.bind(WINDOW, LOGIN)
  expect(await link.refresh(WINDOW)).toBe(false)
  // The reply is valid, so it doesn't count towards the failures and the next heartbeat keeps the
  // normal interval.
  expect(link.health(WINDOW)).toMatchObject({ state: 'unregistered', failureCount: 0 })
  expect(reports).toEqual([['HEARTBEAT_UNREGISTERED', { connectionReason: 'device-unregistered' }]])
})

test('heartbeats go out every minute, after failures ever more rarely', async () => {
  vi.useFakeTimers()
  const { link, sent, answers } = presence({ schedule: true })
  /** The seconds at which heartbeats went out since the last look. */
  const start = Date.now()
  const times = async (seconds: number) => {
    const seen: number[] = []
    for (let second = 0; second < seconds; second++) {
      // Moving on in single seconds with the async variant lets the promises of a heartbeat
      // settle, so that its follow-up timer is set before the next step.
      await vi.advanceTimersByTimeAsync(1_000)
      for (const _ of sent.splice(0)) seen.push((Date.now() - start) / 1_000)
    }
    return seen
  }
  link.bind(WINDOW, LOGIN)
  // Binding sets a timer of 0 ms, which fires within the first step and is therefore seen at
  // second 1.
  expect(await times(10)).toEqual([1])
  // The timer is set already, so a second window waits for it.
  link.bind(2, LOGIN)
  // Both windows are served by the pass at second 60, the first because its minute is over and the
  // second because it has never sent.
  expect(await times(60)).toEqual([60, 60])
  link.detach(2)

  const refuse = () => new Response(null, { status: 503 })
  answers.push(...Array.from({ length: 8 }, () => refuse))
  const tries = await times(1_100)
  // The try at second 120 is the first refused. The waits double from 5 seconds, the seventh would
  // be 320 but is capped at 300, and after eight refusals the ninth wait is a minute again. The
  // slice cuts off later tries.
  const waits = tries.slice(1, 10).map((time, index) => time - tries[index]!)
  expect(waits).toEqual([5, 10, 20, 40, 80, 160, 300, 300, 60])
  link.detach(WINDOW)
  // Detaching the last window stops the shared timer, and the readers have cleared their time
  // limits.
  expect(vi.getTimerCount()).toBe(0)
})

test('one more heartbeat serves all who ask during another, and none outlives its login', async () => {
  const { link, sent, answers } = presence()
  let answer = (_reply: Response): void => {}
  const pending = () => new Promise<Response>((resolve) => (answer = resolve))
  answers.push(pending)
  link.bind(WINDOW, LOGIN)
  const first = link.refresh(WINDOW)
  // Both calls come while the first heartbeat is under way, so they share one follow-up.
  const later = [link.refresh(WINDOW), link.refresh(WINDOW)]
  // The readers run before the post, so the body appears only after some turns of the event loop.
  await vi.waitFor(() => expect(sent).toHaveLength(1))
  // An empty object acknowledges nothing, so the first caller gets false while the follow-up gets
  // the default answer and succeeds.
  answer(Response.json({}))
  expect(await Promise.all([first, ...later])).toEqual([false, true, true])
  expect(sent).toHaveLength(2)

  answers.push(pending)
  const late = link.refresh(WINDOW)
  await vi.waitFor(() => expect(sent).toHaveLength(3))
  // A new token ends the old binding. Its reply says recorded, yet the caller gets false and the
  // new binding's health stays untouched.
  link.bind(WINDOW, { ...LOGIN, token: 'another-token' })
  answer(Response.json(RECORDED))
  expect(await late).toBe(false)
  expect(link.health(WINDOW)).toEqual({ state: 'pending', attempt: 0, failureCount: 0 })
})
