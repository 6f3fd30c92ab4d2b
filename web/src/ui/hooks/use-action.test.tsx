import { StrictMode, useEffect } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { channelError } from '#bridge/channel.ts'
import { ApiError } from '../../api/request.ts'
import { noteWriteFailure } from '../../api/write-outcome.ts'
import type { Step } from '../../session/session-scope.ts'
import { resetSession, setSession } from '../../session/session-store.ts'
import { useAction } from './use-action.ts'

const USER = { id: 'u1', username: 'user', role: 'user' } as const

beforeEach(() => setSession('token', USER))
afterEach(() => localStorage.clear())

/** Begins a batch of two writes that goes on after a failure. The test answers the first. */
async function beginBatch() {
  const hook = await renderHook(() => useAction([]))
  let answer!: () => void
  const first = new Promise<void>((resolve) => (answer = resolve))
  const second = vi.fn(async () => {})
  const begin = () =>
    hook.result.current.run('删除失败', async (step) => {
      try {
        await step(() => first)
      } catch {
        // The next one may still succeed.
      }
      await step(second)
      return '已删除'
    })
  return { ...hook, begin, ended: begin(), answer, second }
}

test('a double click acts once', async () => {
  const { result, begin, ended, answer, second } = await beginBatch()
  const again = begin()
  await expect.poll(() => result.current.busy).toBe(true)
  answer()
  await Promise.all([ended, again])
  await expect.poll(() => result.current.message).toEqual({ text: '已删除', ok: true })
  expect(second).toHaveBeenCalledTimes(1)
})

test.each([
  ['another user has signed in', () => setSession('other', { ...USER, id: 'u2' })],
  ['another tab has, unannounced as yet', () => localStorage.setItem('vyr_token', 'other')],
  ['the session was reset', resetSession],
])('nothing goes on, and nothing is said, once %s', async (_change, change) => {
  const { result, ended, answer, second } = await beginBatch()
  await expect.poll(() => result.current.busy).toBe(true)
  change()
  answer()
  await ended
  await expect.poll(() => result.current.busy).toBe(false)
  expect([second.mock.calls, result.current.message.text]).toEqual([[], ''])
})

test('an action that a page starts as it opens runs to its end', async () => {
  const useOpening = () => {
    const { run, message } = useAction([])
    // oxlint-disable-next-line react/exhaustive-deps -- once
    useEffect(() => void run('恢复失败', (step) => step(async () => '已恢复')), [])
    return message.text
  }
  const { result } = await renderHook(useOpening, { wrapper: StrictMode })
  await expect.poll(() => result.current).toBe('已恢复')
})

test('nothing goes on or begins once the page is left', async () => {
  const { result, unmount, ended, answer, second } = await beginBatch()
  await unmount()
  answer()
  await ended
  await result.current.run('删除失败', second)
  expect(second).not.toHaveBeenCalled()
})

test.each([
  ['goes on for whoever has left the page', () => {}, 1],
  ['ends with the session', () => setSession('other', { ...USER, id: 'u2' }), 0],
])('an order of several requests %s', async (_end, change, calls) => {
  const { result, unmount } = await renderHook(() => useAction([]))
  let answer!: () => void
  const first = new Promise<void>((resolve) => (answer = resolve))
  const second = vi.fn(async () => {})
  let order!: Promise<void>
  const carryOut = async (next: Step) => {
    await next(() => first)
    await next(second)
  }
  const ended = result.current.run('删除失败', (step) => step((next) => (order = carryOut(next))))
  await unmount()
  await ended
  change()
  answer()
  await Promise.allSettled([order])
  expect(second).toHaveBeenCalledTimes(calls)
})

/** As it comes from a request that writes. */
function open<E extends Error>(failure: E): E {
  noteWriteFailure(failure)
  return failure
}

const LOST = open(new TypeError('Failed to fetch'))
const BUSY = open(new ApiError(409, '已有生文任务正在进行', { code: 'GENERATION_PENDING' }))
const PROXY = open(new ApiError(502, '<html lang="zh"><title>网关错误</title>'))
/** How the client's console learns that the service didn't answer. */
const GATEWAY = open(new ApiError(502, '桌面资源或 API 暂不可用'))
const HOST = channelError({ code: 'CLOUD_REQUEST_FAILED', message: '当前账号或文章授权不可用' })
const UNKNOWN = { ok: false, open: true, text: expect.stringContaining('删除可能已经生效') }

test.each([
  ['nobody knows what became of a write', LOST, 1, UNKNOWN],
  ['the service says why it leaves a write open', BUSY, 1, { text: BUSY.message, open: true }],
  ['the host says what the service has told it', HOST, 1, { text: HOST.message, open: true }],
  ['a proxy has answered in its place', PROXY, 1, UNKNOWN],
  ['the client has answered in its place', GATEWAY, 1, UNKNOWN],
  ['the page is out of date', new ApiError(409, '内容已被更新'), 1, { text: '内容已被更新' }],
  ['a write was refused', new ApiError(422, '名称太长'), 0, { text: '名称太长' }],
  ['the form was not complete', new Error('请输入名称'), 0, { text: '请输入名称' }],
])('what it touches is read again when %s', async (_end, failure, reads, message) => {
  const list = { reload: vi.fn(), locked: false }
  const { result } = await renderHook(() => useAction([list]))
  await result.current.run('删除失败，请重试', (step) => step(() => Promise.reject(failure)))
  await expect.poll(() => result.current.message).toMatchObject(message)
  expect(result.current.message.text).not.toContain('失败')
  expect(list.reload).toHaveBeenCalledTimes(reads)
})

test('a dialog that is left before the answer has its list read again, also when the answer comes', async () => {
  const list = { reload: vi.fn() }
  const { result, unmount } = await renderHook(() => useAction([list]))
  let answer!: () => void
  const sent = new Promise<void>((resolve) => (answer = resolve))
  const ended = result.current.run('创建失败', (step) => step(() => sent))
  await unmount()
  await ended
  expect(list.reload).toHaveBeenCalledTimes(1)
  answer()
  await expect.poll(() => list.reload).toHaveBeenCalledTimes(2)
})

test('an action that only looks has changed nothing, however it ends', async () => {
  const list = { reload: vi.fn() }
  const { result, unmount } = await renderHook(() => useAction([list]))
  await result.current.look('详情未能打开', (step) => step(() => Promise.reject(PROXY)))
  await expect.poll(() => result.current.message).toEqual({ text: '详情未能打开', ok: false })
  const ended = result.current.look('详情未能打开', (step) => step(() => new Promise(() => {})))
  await unmount()
  await ended
  expect(list.reload).not.toHaveBeenCalled()
})
