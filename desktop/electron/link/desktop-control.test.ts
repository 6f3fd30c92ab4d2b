import { on, once } from 'node:events'
import { createServer, type AddressInfo } from 'node:net'
import { afterEach, expect, test, vi } from 'vitest'
import { WebSocketServer, type WebSocket } from 'ws'
import { createDemoService } from '../../../service/app.ts'
import { listen } from '../../../service/listen.ts'
import { DEMO_IDS } from '../../../service/seed/accounts.ts'
import { signIn } from '../../../service/testing.ts'
import { openDirectly } from '../core/connection-testing.ts'
import type { ControlCommandContext } from './control-command.ts'
import { DesktopControl, type DesktopControlOptions } from './desktop-control.ts'

type Message = Record<string, unknown>

const WINDOW = 1
const LOGIN = { ownerId: 'owner', token: 'console-token' }

const releases: (() => unknown)[] = []
afterEach(async () => {
  vi.useRealTimers()
  for (const release of releases.splice(0)) await release()
})

/** Takes one parameter, "jobId", for its one kind. */
const monitorCommands = {
  kinds: ['start-monitoring'],
  parseInput(kind: string, value: unknown) {
    if (kind !== 'start-monitoring' && value === undefined) return undefined
    const { jobId } = (value ?? {}) as { jobId?: unknown }
    if (kind !== 'start-monitoring' || typeof jobId !== 'string') throw new Error('invalid')
    return { jobId: jobId.toLowerCase() }
  },
}

function control(options: Partial<DesktopControlOptions> & { apiBase: string }) {
  const reports: unknown[] = []
  const link = new DesktopControl({
    actions: {},
    monitorCommands,
    onDiagnostic: (windowId, { code, details }) => {
      reports.push([windowId, code, details])
      throw new Error('the outbox is full')
    },
    random: () => 0.5,
    openConnection: openDirectly,
    ...options,
  })
  releases.unshift(() => link.dispose())
  return { link, reports }
}

/** The service's side of the line, in the hands of the test. */
async function scriptedService() {
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0 })
  await once(server, 'listening')
  releases.push(() => {
    for (const socket of server.clients) socket.terminate()
    server.close()
  })
  const connections = on(server, 'connection')
  return {
    apiBase: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    async accept() {
      const { value } = (await connections.next()) as { value: [WebSocket] }
      const [socket] = value
      const messages = on(socket, 'message')
      const closed = once(socket, 'close').then(([code, reason]) => [code, String(reason)])
      const heard = async (): Promise<Message> => {
        const next = (await messages.next()) as { value: [Buffer] }
        return JSON.parse(next.value[0].toString()) as Message
      }
      return {
        closed,
        heard,
        socket,
        say: (message: object) => socket.send(JSON.stringify(message)),
        authentication: await heard(),
      }
    },
  }
}

const nonce = '0b0e7c5e-3c1d-4d8f-9a51-6f1f4a1c2d3e'
const ready = (serverTime = Date.now()) => ({ type: 'ready', protocol: 1, serverTime })

let count = 0
function command(kind: string, more: Message = {}) {
  const id = `0b0e7c5e-3c1d-4d8f-9a51-${String(++count).padStart(12, '0')}`
  const expiresAt = new Date(Date.now() + 20_000).toISOString()
  return { type: 'command', id, kind, expiresAt, ...more }
}

test('the service commands a signed-in window, finds it again after a break and can end it', async () => {
  const service = createDemoService()
  const server = await listen(service)
  releases.push(server.close)
  const { token } = await signIn(service, 'client')
  const contexts: ControlCommandContext[] = []
  const { link, reports } = control({
    apiBase: server.origin,
    reconnectBaseMs: 10,
    actions: { 'report-status': (_window, context) => contexts.push(context) > 0 },
  })
  const login = { ownerId: DEMO_IDS.client, token }
  const connected = () =>
    vi.waitFor(() => expect(link.health(WINDOW, token)?.state).toBe('connected'))

  link.bind(WINDOW, login)
  await connected()
  const done = await service.control.send(DEMO_IDS.client, 'report-status')
  expect(done.status).toBe('completed')
  expect(contexts).toMatchObject([{ ...login, commandId: done.id }])

  service.control.disconnect(DEMO_IDS.client, 1012)
  await vi.waitFor(() => expect(link.health(WINDOW)?.attempt).toBe(2))
  await connected()
  expect(link.health(WINDOW)).toEqual({
    state: 'connected',
    attempt: 2,
    failureCount: 0,
    lastAttemptAt: expect.any(String),
    lastConnectedAt: expect.any(String),
    lastMessageAt: expect.any(String),
  })

  service.control.disconnect(DEMO_IDS.client, 4001)
  await vi.waitFor(() => expect(link.health(WINDOW)?.state).toBe('stopped'))
  expect(link.matches(WINDOW, login)).toBe(false)
  expect(reports).toEqual([
    [WINDOW, 'CONTROL_CONNECTION_FAILED', { connectionReason: 'network-error', closeCode: 1012 }],
    [
      WINDOW,
      'CONTROL_CONNECTION_FAILED',
      { connectionReason: 'connection-replaced', closeCode: 4001 },
    ],
  ])
  link.bind(WINDOW, login)
  expect(link.health(WINDOW)?.state).toBe('stopped')
  link.bind(WINDOW, { ...login, token: 'rejected-token' })
  await vi.waitFor(() => expect(link.health(WINDOW)?.reason).toBe('session-rejected'))
})

test.each<[string, (socket: WebSocket) => void]>([
  ['a ping before it is ready', (socket) => socket.send(JSON.stringify({ type: 'ping', nonce }))],
  ['another protocol', (socket) => socket.send(JSON.stringify({ ...ready(), protocol: 2 }))],
  ['no text', (socket) => socket.send(Buffer.from(JSON.stringify(ready())))],
  ['no JSON', (socket) => socket.send('ready')],
  ['too much', (socket) => socket.send(JSON.stringify(ready()).padEnd(16_385))],
])('a service that sends %s is not asked again', async (_what, speak) => {
  const service = await scriptedService()
  const { link } = control({ apiBase: service.apiBase })
  link.bind(WINDOW, LOGIN)
  const { socket, closed } = await service.accept()
  speak(socket)
  expect(await closed).toEqual([1008, ''])
  await vi.waitFor(() => expect(link.health(WINDOW)?.state).toBe('stopped'))
  expect(link.health(WINDOW)).toMatchObject({
    reason: 'protocol-invalid',
    failurePhase: 'authenticating',
    failureCount: 1,
    closeCode: 1008,
  })
})

test('a service that sends more than is even taken in is not asked again either', async () => {
  const service = await scriptedService()
  const { link } = control({ apiBase: service.apiBase })
  link.bind(WINDOW, LOGIN)
  const { socket } = await service.accept()
  socket.send(' '.repeat(2 * 1024 * 1024))
  await vi.waitFor(() => expect(link.health(WINDOW)?.state).toBe('stopped'))
  expect(link.health(WINDOW)).toMatchObject({ reason: 'protocol-invalid', closeCode: 1008 })
})

test('only well-formed commands that have not expired on the service’s clock are answered', async () => {
  const service = await scriptedService()
  const taskId = nonce.toUpperCase()
  const { link } = control({
    apiBase: service.apiBase,
    actions: {
      'recheck-publishing-result': (_window, context) => context.taskId === taskId,
      'start-monitoring': (_window, { monitor }) => (monitor as Message).jobId === 'job',
      'flush-diagnostics': () => Promise.reject(new Error('no network')),
    },
  })
  link.bind(WINDOW, LOGIN)
  const { say, heard, authentication } = await service.accept()
  expect(authentication).toEqual({
    type: 'authenticate',
    token: LOGIN.token,
    capabilities: ['flush-diagnostics', 'recheck-publishing-result', 'start-monitoring'],
  })

  // This computer's clock is five minutes slow.
  const serverTime = Date.now() + 300_000
  const inMs = (ms: number) => ({ expiresAt: new Date(serverTime + ms).toISOString() })
  say(ready(serverTime))
  for (const ignored of [
    command('flush-diagnostics'),
    command('flush-diagnostics', inMs(31_000)),
    command('flush-diagnostics', { expiresAt: 'soon' }),
    command('run-program', inMs(20_000)),
    command('flush-diagnostics', { ...inMs(20_000), url: 'https://elsewhere.example' }),
    command('flush-diagnostics', { ...inMs(20_000), taskId }),
    command('flush-diagnostics', { ...inMs(20_000), monitor: {} }),
    command('recheck-publishing-result', inMs(20_000)),
    command('start-monitoring', inMs(20_000)),
    { type: 'ping', nonce, more: true },
  ]) {
    say(ignored)
  }
  say({ type: 'ping', nonce })
  expect(await heard()).toEqual({ type: 'pong', nonce })

  for (const [{ id, ...rest }, outcome] of [
    [command('recheck-publishing-result', { taskId }), { status: 'completed' }],
    [command('start-monitoring', { monitor: { jobId: 'JOB' } }), { status: 'completed' }],
    [command('flush-diagnostics'), { status: 'failed', reason: 'report-pending' }],
    [command('refresh-scripts'), { status: 'failed', reason: 'operation-failed' }],
  ] as const) {
    say({ id, ...rest, ...inMs(20_000) })
    expect(await heard()).toEqual({ type: 'ack', id, status: 'received' })
    expect(await heard()).toEqual({ type: 'ack', id, ...outcome })
  }
})

test('one command runs at a time, and a repeated one gets its answer again', async () => {
  const service = await scriptedService()
  const contexts: ControlCommandContext[] = []
  let finish = (_done: boolean): void => {}
  const { link } = control({
    apiBase: service.apiBase,
    actions: {
      'start-publishing': (_window, context) => {
        contexts.push(context)
        return new Promise((resolve) => (finish = resolve))
      },
    },
  })
  link.bind(WINDOW, LOGIN)
  const { say, heard } = await service.accept()
  say(ready())
  const first = command('start-publishing')
  const second = command('start-publishing')
  const answers = async (...ids: string[]) => {
    for (const answer of ids) {
      const { id, status } = await heard()
      expect(`${id === first.id ? 'first' : 'second'} ${String(status)}`).toBe(answer)
    }
  }

  say(first)
  say(first)
  say({ ...first, kind: 'pause-publishing' })
  say(second)
  await answers('first received', 'first received', 'second failed')
  finish(true)
  await answers('first completed')
  say(first)
  say(second)
  await answers('first completed', 'second received')
  expect(contexts).toHaveLength(2)

  const [, running] = contexts
  expect(running?.signal.aborted).toBe(false)
  link.detach(WINDOW)
  expect(running?.signal.aborted && running.sessionSignal.aborted).toBe(true)
})

test('a broken line aborts the running command but not the login’s other work', async () => {
  const service = await scriptedService()
  let context: ControlCommandContext | undefined
  const { link } = control({
    apiBase: service.apiBase,
    actions: {
      'start-publishing': (_window, given) => {
        context = given
        return new Promise(() => {})
      },
    },
  })
  link.bind(WINDOW, LOGIN)
  const { say, heard, socket } = await service.accept()
  say(ready())
  say(command('start-publishing', { expiresAt: new Date(Date.now() + 15_000).toISOString() }))
  await heard()
  socket.terminate()
  await vi.waitFor(() => expect(context?.signal.aborted).toBe(true))
  expect(context?.sessionSignal.aborted).toBe(false)
})

test('silence ends a connection, and it is tried again', async () => {
  vi.useFakeTimers({
    toFake: ['Date', 'setInterval', 'clearInterval', 'setTimeout', 'clearTimeout'],
  })
  const service = await scriptedService()
  const { link } = control({ apiBase: service.apiBase })
  link.bind(WINDOW, LOGIN)

  const first = await service.accept()
  vi.advanceTimersByTime(13_000)
  expect(await first.closed).toEqual([4000, 'timeout'])
  expect(link.health(WINDOW)?.reason).toBe('handshake-timeout')

  // Its end reaches this side after the other.
  while (link.health(WINDOW)?.state !== 'retrying') await new Promise(setImmediate)
  vi.advanceTimersByTime(1_000)
  const second = await service.accept()
  second.say(ready())
  while (link.health(WINDOW)?.state !== 'connected') await new Promise(setImmediate)
  vi.advanceTimersByTime(70_000)
  second.say({ type: 'ping', nonce })
  await second.heard()
  vi.advanceTimersByTime(70_000)
  expect(link.health(WINDOW)?.state).toBe('connected')
  // The line is dead: the service never learns that this side gave up.
  second.socket.pause()
  vi.advanceTimersByTime(6_000)
  expect(link.health(WINDOW)?.reason).toBe('heartbeat-timeout')
  vi.advanceTimersByTime(2_000)
  while (link.health(WINDOW)?.state !== 'retrying') await new Promise(setImmediate)
  expect(link.health(WINDOW)).toMatchObject({ closeCode: 4000, failurePhase: 'connected' })
})

test('a server that takes the call but never answers counts as silent too', async () => {
  vi.useFakeTimers({
    toFake: ['Date', 'setInterval', 'clearInterval', 'setTimeout', 'clearTimeout'],
  })
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  releases.push(() => server.close())
  const { port } = server.address() as AddressInfo
  const { link } = control({ apiBase: `http://127.0.0.1:${port}` })
  link.bind(WINDOW, LOGIN)
  await once(server, 'connection')
  vi.advanceTimersByTime(13_000)
  while (link.health(WINDOW)?.state !== 'retrying') await new Promise(setImmediate)
  expect(link.health(WINDOW)).toMatchObject({
    reason: 'handshake-timeout',
    failurePhase: 'connecting',
    closeCode: 4000,
  })
})

test('a service that stays away is tried ever more rarely, at most once a minute', () => {
  vi.useFakeTimers()
  const { link, reports } = control({
    apiBase: 'https://service.example',
    openSocket: (address) => {
      expect(address).toBe('wss://service.example/api/desktop/control')
      throw Object.assign(new Error(), { code: 'ECONNREFUSED' })
    },
  })
  link.bind(WINDOW, LOGIN)
  const waits = Array.from({ length: 8 }, () => {
    const waitMs = Date.parse(link.health(WINDOW)!.retryAt!) - Date.now()
    vi.advanceTimersByTime(waitMs)
    return waitMs / 1000
  })
  expect(waits).toEqual([1, 2, 4, 8, 16, 32, 60, 60])
  expect(reports[0]).toEqual([
    WINDOW,
    'CONTROL_CONNECTION_FAILED',
    { connectionReason: 'connection-refused' },
  ])
})

test.each(['http://service.example', 'https://name:word@service.example'])(
  'the token is never sent to %s',
  (apiBase) => {
    expect(() => control({ apiBase })).toThrow('invalid-control-origin')
  },
)
