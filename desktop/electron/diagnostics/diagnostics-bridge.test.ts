import { setImmediate } from 'node:timers/promises'
import type { IpcMainInvokeEvent } from 'electron'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createDemoService, type DemoService } from '../../../service/app.ts'
import type { Fault } from '../../../service/faults.ts'
import { signIn } from '../../../service/testing.ts'
import type { ControlCommandContext } from '../link/control-command.ts'
import { registerDiagnosticsBridge, type DiagnosticsBridge } from './diagnostics-bridge.ts'
import type { SceneJob } from './remote-work.ts'
import { overFetch } from './testing.ts'

type Handler = (event: IpcMainInvokeEvent, request?: unknown) => Promise<unknown>

const WINDOW = 1
const API = 'http://127.0.0.1:8787'
const TASK = '7d9f0a52-3c1e-4b6a-9a8e-0f5b2d7c6e41'
const COMMAND = '0b0e4c1e-5a55-4c8e-9d58-3f6f0c7d1a20'

let service: DemoService
let token: string
let ownerId: string
let bridge: DiagnosticsBridge
let handlers: Map<string, Handler>
let allowedSenders: Set<number>
let asked: string[]
/** What the host's window services were told, in order. */
let steps: string[]
let reports: { windowId: number; event: Record<string, unknown> }[]

beforeEach(async () => {
  asked = []
  steps = []
  reports = []
  handlers = new Map()
  allowedSenders = new Set([WINDOW, 2])
  service = createDemoService()
  const login = await signIn(service, 'client')
  token = login.token
  ownerId = login.user.id
  const windowService = (name: string) => ({
    bind: (windowId: number, bound: { ownerId: string }) => {
      steps.push(`${name} binds ${windowId}${bound.ownerId === ownerId ? '' : ' to another'}`)
    },
    detach: (windowId: number) => void steps.push(`${name} detaches ${windowId}`),
    dispose: () => void steps.push(`${name} ends`),
  })
  bridge = registerDiagnosticsBridge({
    ipc: {
      handle: (channel, handler) => void handlers.set(channel, handler as Handler),
      removeHandler: (channel) => void handlers.delete(channel),
    },
    apiBase: API,
    allowedSenders,
    devUrl: undefined,
    clientInfo: { appVersion: '1.2.3' },
    automaticReporter: {
      ...windowService('outbox'),
      async record(windowId, event) {
        reports.push({ windowId, event: event as Record<string, unknown> })
      },
    },
    presence: windowService('heartbeat'),
    control: windowService('control'),
    packSessions: { ...windowService('packs'), clear: () => void steps.push('packs end') },
    connection: (windowId) => ({
      control: { state: 'connected', attempt: windowId, failureCount: 0 },
    }),
    fetch: overFetch((url, init) => {
      asked.push(new Headers(init.headers).get('x-vyr-desktop-info') ?? '')
      return service.fetch(url, init)
    }),
  })
})
afterEach(() => {
  vi.useRealTimers()
})

function call(
  channel: string,
  request: unknown,
  id = WINDOW,
  url = 'vyr://app/',
): Promise<unknown> {
  const frame = { url }
  const sender = { id, mainFrame: frame, isDestroyed: () => !allowedSenders.has(id) }
  return handlers.get(channel)!({ sender, senderFrame: frame } as never, request)
}
const diagnose = (action: string, members: object = {}, id = WINDOW) =>
  call('vyr:diagnostics', { action, token, ...members }, id)
const attach = (id = WINDOW) => diagnose('attach', {}, id)
const log = async () =>
  ((await diagnose('collect')) as { data: { logContent: string } }).data.logContent
    .split('\n')
    .map((line) => line.replace(/^\S+ \[main\] \[ERROR\] /u, ''))
const refusal = (code: string, message = expect.any(String) as string) => ({
  ok: false,
  code,
  message,
})
const done = { ok: true, data: null }

describe('the channel', () => {
  test('attaching starts everything for the window after one look at the service, which may then be away', async () => {
    expect(await Promise.all([attach(), attach()])).toEqual([done, done])
    expect(asked).toHaveLength(1)
    expect(JSON.parse(asked[0]!)).toMatchObject({ connection: { control: { attempt: WINDOW } } })
    expect(steps.slice(0, 4)).toEqual([
      'packs binds 1',
      'outbox binds 1',
      'heartbeat binds 1',
      'control binds 1',
    ])
    service.faults.add('GET /api/auth/me', { kind: 'request-lost' }, Infinity)
    expect(await diagnose('collect')).toEqual({
      ok: true,
      data: {
        checkpoint: 0,
        latestErrorSummary: '',
        logContent: '',
        clientInfo: { appVersion: '1.2.3' },
      },
    })
  })

  test.each<[string, Fault, string, string]>([
    [
      'cannot be reached',
      { kind: 'request-lost' },
      'CLOUD_UNAVAILABLE',
      '无法验证客户端身份，请连接网络后重试',
    ],
    [
      'has trouble',
      { kind: 'refused', status: 503 },
      'CLOUD_UNAVAILABLE',
      '暂时无法验证客户端身份，连接恢复后将自动重试',
    ],
    [
      'redirects',
      { kind: 'refused', status: 302 },
      'CLOUD_UNAVAILABLE',
      '暂时无法验证客户端身份，连接恢复后将自动重试',
    ],
    [
      'has ended the login',
      { kind: 'refused', status: 403 },
      'SESSION_EXPIRED',
      '登录已失效，请重新登录客户端',
    ],
    ['answers with a page', { kind: 'garbled' }, 'INVALID_SERVER_RESPONSE', '身份验证响应无效'],
    ['names no user', { kind: 'garbled', text: '{}' }, 'CLIENT_REQUIRED', '请使用客户端账号登录'],
  ])(
    'nothing starts while the service %s, and the next call asks again',
    async (_why, fault, code, message) => {
      service.faults.add('GET /api/auth/me', fault)
      expect(await attach()).toEqual(refusal(code, message))
      expect(steps.filter((step) => step.includes('binds'))).toEqual([])
      expect(await attach()).toEqual(done)
    },
  )

  test('another login ends the former one, whose calls fail', async () => {
    const other = await signIn(service, 'client')
    const first = attach()
    const second = diagnose('attach', { token: other.token })
    expect(await first).toEqual(refusal('SESSION_CHANGED', '登录账号已变化，请重新收集'))
    expect(await second).toEqual(done)
    expect(steps.slice(0, 5)).toEqual([
      'packs detaches 1',
      'control detaches 1',
      'outbox detaches 1',
      'heartbeat detaches 1',
      'packs binds 1',
    ])
    const agent = await signIn(service, 'agent')
    expect(await diagnose('attach', { token: agent.token })).toEqual(refusal('CLIENT_REQUIRED'))
  })

  test.each<[string, () => Promise<unknown>, string, string]>([
    [
      'an outside page',
      () => call('vyr:diagnostics', { action: 'detach' }, WINDOW, 'https://a.example/'),
      'UNTRUSTED_RENDERER',
      '此页面不能读取客户端诊断',
    ],
    ['an unknown action', () => diagnose('read'), 'INVALID_REQUEST', '诊断请求无效'],
    [
      'an argument of another action',
      () => diagnose('collect', { event: {} }),
      'INVALID_REQUEST',
      '诊断请求无效',
    ],
    [
      'a malformed token',
      () => diagnose('attach', { token: 'a token' }),
      'SESSION_EXPIRED',
      '请重新登录客户端',
    ],
    [
      'a report that is none of the page',
      () => diagnose('report', { event: { kind: 'lifecycle', code: 'UNRESPONSIVE' } }),
      'INVALID_REQUEST',
      '页面诊断无效',
    ],
    [
      'a checkpoint that never was',
      () => diagnose('acknowledge', { checkpoint: 1 }),
      'INVALID_REQUEST',
      '日志确认标识无效',
    ],
  ])('refuses %s', async (_what, ask, code, message) => {
    expect(await ask()).toEqual(refusal(code, message))
    expect(reports).toEqual([])
  })

  test('passes on what the page reports, in known words only', async () => {
    const event = { kind: 'renderer', code: 'TypeError', source: 'window-error', stack: 'secret' }
    expect(await diagnose('report', { event })).toEqual(done)
    expect(reports).toEqual([
      { windowId: WINDOW, event: { kind: 'renderer', code: 'TypeError', source: 'window-error' } },
    ])
  })

  test('keeps the latest 80 failures until the collection that held them is acknowledged', async () => {
    await attach()
    for (let count = 0; count < 81; count++) bridge.lifecycle(WINDOW, 'unresponsive', 'oom', count)
    expect(await log()).toHaveLength(80)
    expect((await log()).at(-1)).toBe('unresponsive: oom (1)')
    bridge.lifecycle(WINDOW, 'preload-error')
    expect(await diagnose('acknowledge', { checkpoint: 81 })).toEqual(done)
    expect(await log()).toEqual(['preload-error: unexpected'])
    await call('vyr:diagnostics', { action: 'detach' })
    expect(await log()).toEqual([''])
  })

  test("ends the windows' services in their order", () => {
    bridge.dispose()
    expect(steps).toEqual(['packs end', 'control ends', 'outbox ends', 'heartbeat ends'])
    expect([...handlers.keys()]).toEqual([])
  })
})

/** Runs work as a call of the console on one of the host's channels. */
function within(
  channel: string,
  action: string,
  work: () => unknown,
  id = WINDOW,
  given: unknown = token,
) {
  bridge.observedIpc.handle(channel, work)
  return call(channel, { action, token: given }, id)
}

describe('the hooks', () => {
  beforeEach(async () => {
    await attach()
  })

  test('a failed publishing is reported once, for the call that began it', async () => {
    const reply = await within('vyr:publishing', 'approve', async () => {
      await setImmediate()
      const details = { pageScripts: { source: 'pack', sequence: 3 } }
      const task = { taskId: TASK, platformKey: 'zhihu', attempt: 1, platformStage: 'writing' }
      bridge.executionFailure({ ...task, code: 'ZH_FILL_FAILED', stage: 'execution', details })
      return { ok: false, code: 'ZH_FILL_FAILED', message: '填写失败' }
    })
    expect(reply).toEqual({ ok: false, code: 'ZH_FILL_FAILED', message: '填写失败' })
    expect(reports).toHaveLength(1)
    expect(reports[0]).toMatchObject({
      windowId: WINDOW,
      event: { kind: 'publishing', taskId: TASK, code: 'ZH_FILL_FAILED', stage: 'execution' },
    })
    expect(await log()).toEqual([
      'publishing.approve: ZH_FILL_FAILED',
      'publishing.execution: ZH_FILL_FAILED pageScripts={"source":"pack","sequence":3}',
    ])
  })

  test.each<[string, object, string[], unknown[]]>([
    [
      'a blocked page of a login window, with its origin',
      {
        code: 'AUTH_NAVIGATION_BLOCKED',
        stage: 'opening',
        details: { platformKey: 'zhihu', blockedOrigin: 'HTTPS://Evil.example/' },
      },
      ['platform-auth.opening: AUTH_NAVIGATION_BLOCKED (zhihu / https://evil.example)'],
      [
        {
          kind: 'operation',
          channel: 'platform-auth',
          action: 'start',
          code: 'AUTH_NAVIGATION_BLOCKED',
        },
      ],
    ],
    [
      'a mere observation, without a line in the log',
      { code: 'LOGIN_STALLED', stage: 'login', details: { observation: true } },
      [''],
      [{ kind: 'operation', channel: 'platform-auth', action: 'start', code: 'LOGIN_STALLED' }],
    ],
    ['nothing of an outcome of normal use', { code: 'AUTH_CANCELLED', stage: 'login' }, [''], []],
    ['nothing without a code', { code: 'it broke', stage: 'login' }, [''], []],
  ])('services tell %s', async (_what, event, lines, expected) => {
    await within('vyr:platform-auth', 'start', () => bridge.executionFailure(event))
    expect(await log()).toEqual(lines)
    expect(reports.map((report) => report.event)).toMatchObject(expected)
    expect(reports).toHaveLength(expected.length)
  })

  test("what happens under an ended login, or under none, is nobody's", async () => {
    const event = { code: 'VAULT_READ_FAILED', stage: 'login' }
    bridge.executionFailure(event)
    await within(
      'vyr:platform-auth',
      'start',
      () => bridge.executionFailure(event),
      WINDOW,
      'old-token',
    )
    await within('vyr:platform-auth', 'start', () => bridge.executionFailure(event), 2)
    expect(reports).toEqual([])
  })

  test('what the AI did outside any call belongs to the only window of its owner', async () => {
    const event = {
      kind: 'operation',
      channel: 'probe',
      action: 'aiAssist',
      code: 'AI_FALLBACK_FAILED',
      details: { aiStage: 'login' },
    }
    bridge.executionFailure({ ...event, ownerId: 'somebody-else' })
    expect(reports).toEqual([])
    bridge.executionFailure({ ...event, ownerId })
    expect(reports).toEqual([{ windowId: WINDOW, event }])
    expect(await log()).toEqual(['probe.aiAssist: AI_FALLBACK_FAILED (login)'])
    await attach(2)
    bridge.executionFailure(event)
    expect(reports).toHaveLength(1)
  })

  test.each<[string, Fault, (() => AbortSignal) | undefined, string | undefined]>([
    ['a breakdown', { kind: 'refused', status: 502 }, undefined, 'HTTP 502'],
    ['a refusal', { kind: 'refused', status: 404 }, undefined, undefined],
    ['a lost connection', { kind: 'request-lost' }, undefined, 'NETWORK_FAILURE'],
    ['silence', { kind: 'silent' }, () => AbortSignal.timeout(20), 'NETWORK_TIMEOUT'],
    ['a caller who gave up', { kind: 'silent' }, () => AbortSignal.abort(), undefined],
  ])(
    'requests tell of %s what is wrong, without identifiers',
    async (_what, fault, giveUp, told) => {
      const path = `/api/desktop/publish-queue/${TASK}/claim`
      service.faults.add(`GET ${path}`, fault)
      const headers = { Authorization: `Bearer ${token}` }
      await within('vyr:publishing', 'start', () =>
        bridge.observedFetch(API + path, { headers, signal: giveUp?.() }).then(
          () => null,
          () => null,
        ),
      )
      const line = told && `publishing.start: ${told} /api/desktop/publish-queue/:id/claim`
      expect(await log()).toEqual([line ?? ''])
      expect(reports).toHaveLength(told ? 1 : 0)
    },
  )

  test('a call that stalls is reported once and goes on', async () => {
    vi.useFakeTimers()
    const slow = () => new Promise((resolve) => setTimeout(() => resolve('done'), 200_000))
    const calls = [
      within('vyr:monitor', 'status', slow),
      within('vyr:publishing', 'approve', slow),
      within('vyr:monitor', 'status', slow, WINDOW, 'old-token'),
      within('vyr:monitor', 'status', slow, WINDOW, null),
    ]
    await vi.advanceTimersByTimeAsync(30_000)
    expect(reports.map(({ event }) => event)).toMatchObject([
      {
        channel: 'monitor',
        code: 'OPERATION_STALLED',
        details: { observation: true, stalledMs: 30_000, thresholdMs: 30_000 },
      },
    ])
    await vi.advanceTimersByTimeAsync(170_000)
    expect(await Promise.all(calls)).toEqual(['done', 'done', 'done', 'done'])
    expect(reports.map(({ event }) => event.channel)).toEqual(['monitor', 'publishing'])
  })

  test('a lost page process is told, unless somebody ended it on purpose', async () => {
    bridge.lifecycle(WINDOW, 'renderer-process-gone', 'killed', 9)
    bridge.lifecycle(WINDOW, 'renderer-process-gone', 'oom', -1)
    expect(await log()).toEqual(['renderer-process-gone: oom (-1)'])
    const event = { kind: 'lifecycle', code: 'RENDERER_PROCESS_GONE', reason: 'oom', exitCode: -1 }
    expect(reports).toEqual([{ windowId: WINDOW, event }])
  })

  test('a platform page that fails later belongs to the call that opened it', async () => {
    let tell: (code: string, action: string) => void = () => {}
    await within('vyr:platform-auth', 'openPublisher', () => {
      tell = bridge.capturePlatformPageFailure()
    })
    tell('PUBLISH_PAGE_TIMEOUT', 'openPublisher')
    tell('PUBLISH_PAGE_TIMEOUT', 'openManager')
    tell('PUBLISH_PAGE_CLOSED', 'openPublisher')
    expect(await log()).toEqual(['platform-auth.openPublisher: PUBLISH_PAGE_TIMEOUT'])
    expect(reports).toHaveLength(1)
  })
})

describe("the service's orders", () => {
  const order = (changes: Partial<ControlCommandContext> = {}): ControlCommandContext => ({
    ownerId,
    token,
    commandId: COMMAND,
    signal: new AbortController().signal,
    sessionSignal: new AbortController().signal,
    ...changes,
  })
  const fail = () => {
    bridge.executionFailure({ code: 'ENGINE_PAGE_NOT_READY', stage: 'asking' })
    return true
  }
  beforeEach(async () => {
    await attach()
  })

  test('run in the name of the window that they are for', () => {
    expect(bridge.runPublishingControl('pause-publishing', WINDOW, order(), fail)).toBe(true)
    expect(bridge.runMonitoringControl('pause-monitoring', WINDOW, order(), fail)).toBe(true)
    const event = { kind: 'operation', code: 'ENGINE_PAGE_NOT_READY' }
    expect(reports.map((report) => report.event)).toEqual([
      { ...event, channel: 'publishing', action: 'queueStop' },
      { ...event, channel: 'monitor', action: 'operation', details: { commandId: COMMAND } },
    ])
  })

  test.each<[string, () => Partial<ControlCommandContext>, number]>([
    ['another user', () => ({ ownerId: 'somebody-else' }), WINDOW],
    ['a former login', () => ({ token: 'old-token' }), WINDOW],
    ['a window that is not signed in', () => ({}), 2],
    ['nobody any more', () => ({ signal: AbortSignal.abort() }), WINDOW],
  ])('are refused when they are for %s', async (_whom, changes, windowId) => {
    const run = vi.fn<() => boolean>()
    expect(bridge.runPublishingControl('start-publishing', windowId, order(changes()), run)).toBe(
      false,
    )
    expect(bridge.runMonitoringControl('start-monitoring', windowId, order(changes()), run)).toBe(
      false,
    )
    const scenes = { start: run }
    expect(await bridge.collectScenes(windowId, order(changes()), scenes, () => {})).toBe(false)
    expect(run).not.toHaveBeenCalled()
  })

  test('a collection of scenes outlives its command, but not the login', async () => {
    const command = new AbortController()
    let job: SceneJob | undefined
    const start = (admitted: SceneJob) => {
      job = admitted
      return true
    }
    const context = order({ signal: command.signal })
    expect(await bridge.collectScenes(WINDOW, context, { start }, () => {})).toBe(true)
    command.abort()
    await job!.record({ code: 'PUBLISH_SCENE_SNAPSHOT' })
    expect(reports).toHaveLength(1)
    bridge.detach(WINDOW)
    await attach()
    await expect(job!.record({})).rejects.toThrow('session-ended')
    expect(reports).toHaveLength(1)
  })
})
