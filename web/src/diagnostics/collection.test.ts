import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { VyrDesktop } from '#bridge/vyr-desktop.ts'
import type { UserRecord } from '../contracts/accounts/user-record.ts'
import { setSession } from '../session/session-store.ts'
import { acknowledgeDiagnostics, collectDiagnostics } from './collection.ts'
import { recordRendererError, rendererErrors } from './renderer-errors.ts'

const client: UserRecord = { id: 'c1', username: 'clara', role: 'client', platformAccountLimit: 1 }
const agent: UserRecord = { id: 'a1', username: 'ann', role: 'agent' }

const hostLog = {
  checkpoint: 4,
  latestErrorSummary: '窗口无响应',
  logContent: '2026-03-01 [main] [ERROR] 窗口无响应 token=abc',
  clientInfo: { version: '1.2.3' },
}

const collect = vi.fn<() => Promise<unknown>>()
const acknowledge = vi.fn<(token: string, checkpoint: unknown) => Promise<void>>()

beforeEach(() => {
  collect.mockReset().mockResolvedValue({ ok: true, data: hostLog })
  acknowledge.mockReset().mockResolvedValue()
  const detach = async () => {}
  window.vyrDesktop = {
    diagnostics: { collect, acknowledge, detach },
  } as unknown as VyrDesktop
  setSession('token', client)
})

afterEach(() => {
  localStorage.clear()
  delete window.vyrDesktop
})

test('the logs of host and page make one, and what was sent is dropped in both', async () => {
  recordRendererError('window.error', 'x is undefined')
  const collection = await collectDiagnostics()
  const [host, page] = collection.logContent.split('\n\n')
  expect(host).toBe(
    '===== 主进程与客户端日志 =====\n2026-03-01 [main] [ERROR] 窗口无响应 token="[REDACTED]"',
  )
  expect(page).toMatch(/^===== 页面错误日志 =====\n.*\[window\.error\] x is undefined$/u)
  expect(collection).toMatchObject({ latestErrorSummary: '窗口无响应', nativeCheckpoint: 4 })
  expect(collection.clientInfo).toMatchObject({ version: '1.2.3', online: true })

  acknowledgeDiagnostics(collection)
  expect(rendererErrors.snapshot().logContent).toBe('')
  expect(acknowledge.mock.calls).toEqual([['token', 4]])
})

test('without any log the collection says so', async () => {
  delete window.vyrDesktop
  const { logContent, nativeCheckpoint } = await collectDiagnostics()
  expect(logContent).toBe('当前没有捕获到异常堆栈，已附带客户端环境与用户问题描述。')
  expect(nativeCheckpoint).toBeUndefined()
})

test('a refusal of the host fails the collection with its message', async () => {
  const message = '身份验证响应无效'
  collect.mockResolvedValue({ ok: false, code: 'INVALID_SERVER_RESPONSE', message })
  await expect(collectDiagnostics()).rejects.toThrow(message)
})

test('a collection belongs to the login for which it was made', async () => {
  const collection = await collectDiagnostics()
  collect.mockImplementation(async () => {
    setSession('other', agent)
    return { ok: true, data: hostLog }
  })
  await expect(collectDiagnostics()).rejects.toThrow('登录账号已变化，请重新收集')

  recordRendererError('window.error', 'hers')
  acknowledgeDiagnostics(collection)
  expect(rendererErrors.snapshot().latestErrorSummary).toBe('hers')
  expect(acknowledge).not.toHaveBeenCalled()
})
