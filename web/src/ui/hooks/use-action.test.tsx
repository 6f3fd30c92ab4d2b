import { StrictMode, useEffect } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { resetSession, setSession } from '../../session/session-store.ts'
import { useAction } from './use-action.ts'

const USER = { id: 'u1', username: 'user', role: 'user' } as const

beforeEach(() => setSession('token', USER))
afterEach(() => localStorage.clear())

/** Begins a batch of two writes that goes on after a failure. The test answers the first. */
async function beginBatch() {
  const hook = await renderHook(useAction)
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
    const { run, message } = useAction()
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
