import { expect, onTestFinished, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { useDelayedSearch } from './use-delayed-search.ts'

test('only the text at which the typing rests is searched for', async () => {
  const { result, act } = await renderHook(() => useDelayedSearch(250))
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())

  for (const text of ['净', ' 净水 ']) {
    await act(() => result.current.setTyped(text))
    await act(() => vi.advanceTimersByTime(249))
  }
  expect(result.current).toMatchObject({ typed: ' 净水 ', wanted: '' })
  await act(() => vi.advanceTimersByTime(1))
  expect(result.current.wanted).toBe('净水')
})
