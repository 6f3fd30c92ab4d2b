import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { VyrDesktop } from '#bridge/vyr-desktop.ts'
// oxlint-disable-next-line console/order -- the real class, which this layer knows by its name only
import { ApiError } from '../api/request.ts'
import type { UserRecord } from '../contracts/accounts/user-record.ts'
import { clearSession, setSession } from '../session/session-store.ts'
import { installRendererDiagnostics } from './install.ts'
import { diagnosticsGeneration, rendererErrors } from './renderer-errors.ts'

const client: UserRecord = { id: 'c1', username: 'clara', role: 'client', platformAccountLimit: 1 }
const agent: UserRecord = { id: 'a1', username: 'ann', role: 'agent' }

const attach = vi.fn<(token: string) => Promise<{ ok: boolean }>>()
const report = vi.fn<(token: string, event: unknown) => Promise<void>>()
const written = vi.fn<(...args: unknown[]) => void>()
const consoleError = console.error

beforeEach(() => {
  vi.useFakeTimers()
  attach.mockReset().mockResolvedValue({ ok: true })
  report.mockReset().mockResolvedValue()
  written.mockReset()
  const detach = async () => {}
  window.vyrDesktop = { diagnostics: { attach, report, detach } } as unknown as VyrDesktop
  localStorage.clear()
  // The first installation of this file wraps this function, and no later one wraps it again.
  if (console.error === consoleError) console.error = written
  installRendererDiagnostics()
})

afterEach(() => {
  clearSession()
  vi.useRealTimers()
  delete window.vyrDesktop
})

test('the host is told of each client who signs in, until it listens', async () => {
  attach.mockResolvedValueOnce({ ok: false }).mockRejectedValueOnce(new Error('gone'))
  setSession('first', client)
  await vi.advanceTimersByTimeAsync(29_999)
  expect(attach.mock.calls).toEqual([['first']])
  await vi.advanceTimersByTimeAsync(60_001)
  expect(attach.mock.calls).toEqual([['first'], ['first'], ['first']])
  await vi.advanceTimersByTimeAsync(60_000)
  expect(attach).toHaveBeenCalledTimes(3)
})

test('nobody is attached again after signing out, and no agent at all', async () => {
  attach.mockResolvedValue({ ok: false })
  setSession('first', client)
  await vi.advanceTimersByTimeAsync(0)
  setSession('second', agent)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(attach.mock.calls).toEqual([['first']])
})

test('an uncaught error is recorded with its text and told to the host without', () => {
  setSession('first', client)
  const error = new TypeError('名字 is undefined')
  const place = { filename: `${location.origin}/assets/index-a1.js`, lineno: 7, colno: 9 }
  window.dispatchEvent(new ErrorEvent('error', { error, ...place }))
  expect(rendererErrors.snapshot().latestErrorSummary).toBe('TypeError: 名字 is undefined')
  expect(report.mock.calls).toEqual([
    [
      'first',
      {
        kind: 'renderer',
        source: 'window-error',
        code: 'TypeError',
        asset: '/assets/index-a1.js',
        line: 7,
        column: 9,
      },
    ],
  ])
})

test('an error without an object is recorded with its place', () => {
  setSession('first', client)
  const filename = 'https://other.example/a.js?key=1'
  window.dispatchEvent(new ErrorEvent('error', { message: 'Script error.', filename, lineno: 3 }))
  expect(rendererErrors.snapshot().logContent).toContain('[window.error] Script error.\n/a.js:3:0')
  expect(report).toHaveBeenCalledWith('first', {
    kind: 'renderer',
    source: 'window-error',
    code: 'ResourceLoadError',
  })
})

test.each([
  ['an error', ['加载失败', new RangeError('too long')], 'RangeError: too long', 1],
  ['a text that tells of one', ['脚本', 7, '脚本执行失败'], '脚本 脚本执行失败', 0],
  ['an expected failure', [new Error('登录已失效，请重新登录')], '', 0],
  ['anything else', ['重试中'], '', 0],
])('%s in the error output is written as ever', (_what, args, recorded, reports) => {
  setSession('first', client)
  console.error(...args)
  expect(written.mock.calls).toEqual([args])
  expect(rendererErrors.snapshot().latestErrorSummary).toBe(recorded)
  expect(report).toHaveBeenCalledTimes(reports)
})

test('the host learns that something failed, and nothing of its text', () => {
  setSession('first', client)
  const failure = new ApiError(502, '正文：三口之家怎么选净水器')
  const promise = Promise.resolve()
  window.dispatchEvent(
    new PromiseRejectionEvent('unhandledrejection', { promise, reason: failure }),
  )
  console.error('保存失败', failure)
  expect(report.mock.calls.map(([, event]) => event)).toEqual([
    { kind: 'renderer', source: 'unhandled-rejection', code: 'Error' },
    { kind: 'renderer', source: 'console-error', code: 'Error' },
  ])
})

test('errors of one login are gone when another tab signs in, and not when it stores a balance', () => {
  setSession('first', client)
  console.error(new Error('hers'))
  window.dispatchEvent(new StorageEvent('storage', { key: 'vyr_theme' }))
  const generation = diagnosticsGeneration()
  localStorage.setItem('vyr_user', JSON.stringify({ ...client, creditBalance: 5 }))
  window.dispatchEvent(new StorageEvent('storage', { key: 'vyr_user' }))
  expect(rendererErrors.snapshot().latestErrorSummary).toBe('Error: hers')
  expect(diagnosticsGeneration()).toBe(generation)
  localStorage.setItem('vyr_token', 'second')
  window.dispatchEvent(new StorageEvent('storage', { key: 'vyr_token' }))
  expect(rendererErrors.snapshot().latestErrorSummary).toBe('')
})

test('nothing is recorded while nobody is signed in', () => {
  console.error(new Error('nobody’s'))
  expect(rendererErrors.snapshot().latestErrorSummary).toBe('')
})
