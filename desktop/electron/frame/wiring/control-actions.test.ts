import { expect, test, vi } from 'vitest'
import type { ControlCommandContext } from '../../link/control-command.ts'
import { createControlActions, type ControlActionServices } from './control-actions.ts'
import { NativeWork } from './native-work.ts'
import type { MonitoringWork, PublishingWork } from './work-services.ts'

const WINDOW = 7

/** The actions with services that do everything they are asked, unless a test says otherwise. */
function control(changes: Partial<ControlActionServices> = {}) {
  const work = new NativeWork(() => 1)
  const publishing = {
    control: vi.fn<PublishingWork['control']>(async () => true),
    refreshScripts: vi.fn(async () => true),
    publishingScenes: { stopForUpdate() {} },
  }
  const monitoring = {
    control: vi.fn(async () => true),
    refreshScripts: vi.fn(async () => true),
    refreshStatus: vi.fn(async () => {}),
  }
  const loginCheck = { accept: vi.fn(async () => true) }
  const run = vi.fn((_kind, _windowId, _context, job: () => Promise<boolean>) => job())
  const services = {
    work,
    isInstalling: () => false,
    refreshHeartbeat: vi.fn(async () => true),
    flushDiagnostics: async () => true,
    updateClient: async () => true,
    isCurrent: () => true,
    cancelAuthOps() {},
    orderedWork: () => ({
      runPublishingControl: run,
      runMonitoringControl: run,
      collectScenes: async () => true,
    }),
    loginCheck: () => loginCheck,
    publishing: () => publishing as unknown as PublishingWork,
    monitoring: () => monitoring as unknown as MonitoringWork,
    ...changes,
  } as ControlActionServices & { refreshHeartbeat: ReturnType<typeof vi.fn> }
  const actions = createControlActions(services)
  const ended = new AbortController()
  const context: ControlCommandContext = {
    ownerId: 'owner',
    token: 'token-of-the-owner',
    signal: ended.signal,
    sessionSignal: ended.signal,
    commandId: 'command',
  }
  const send = (kind: string) => actions[kind]?.(WINDOW, context)
  return { actions, send, ended, services, work, publishing, monitoring, loginCheck }
}

test('while an update installs, nothing begins that it would interrupt', async () => {
  const { actions, send } = control({ isInstalling: () => true })
  const answers: [string, unknown][] = []
  for (const kind of Object.keys(actions)) answers.push([kind, await send(kind)])
  const done = answers.filter(([, answer]) => answer === true).map(([kind]) => kind)
  expect(done).toEqual([
    'update-client',
    'force-update-client',
    'report-status',
    'refresh-scripts',
    'refresh-monitor-scripts',
    'flush-diagnostics',
  ])
})

test('new scripts count only when the service has heard of them', async () => {
  const { send, services, monitoring } = control()
  services.refreshHeartbeat.mockResolvedValueOnce(false)
  expect(await send('refresh-scripts')).toBe(false)
  expect(await send('refresh-scripts')).toBe(true)
  monitoring.refreshScripts.mockResolvedValueOnce(false)
  expect(await send('refresh-monitor-scripts')).toBe(false)
})

test('a recheck holds updates back until it has ended, long after its command was answered', async () => {
  const { send, work, publishing, services } = control()
  expect(await send('recheck-publishing-result')).toBe(true)
  expect(work.blockReason()).toBe('native-work')
  publishing.control.mock.lastCall?.[2].finished?.()
  expect(work.blockReason()).toBeUndefined()
  expect(services.refreshHeartbeat).toHaveBeenCalledWith(WINDOW)
})

test('a login check that is refused, or fails, holds nothing back', async () => {
  const { send, work, loginCheck } = control()
  loginCheck.accept.mockResolvedValueOnce(false)
  expect(await send('check-platform-logins')).toBe(false)
  loginCheck.accept.mockRejectedValueOnce(new Error('no encryption'))
  await expect(send('check-platform-logins')).rejects.toThrow('no encryption')
  expect(work.operations.size).toBe(0)
})

test('a command whose service does not exist is not done', async () => {
  const nothing = () => undefined
  const { send } = control({ publishing: nothing, monitoring: nothing, loginCheck: nothing })
  for (const kind of ['start-publishing', 'refresh-scripts', 'pause-monitoring']) {
    expect(await send(kind), kind).not.toBe(true)
  }
})
