import { afterEach, expect, test, vi } from 'vitest'
import { callUser, stopCalling } from './call-user.ts'
import { clickPage } from './page-input.ts'
import { takesMouse, windowInBack } from './testing.ts'

afterEach(() => void vi.useRealTimers())

test('a window calls until its user comes, or until it needs nobody any more', () => {
  const { window, events, flashes } = windowInBack()
  callUser(window)
  callUser(window)
  expect([flashes(), events.listenerCount('focus')]).toEqual([[true, true], 1])
  stopCalling(window)
  expect([flashes().at(-1), events.listenerCount('focus')]).toEqual([false, 0])
  callUser(window)
  events.emit('focus')
  expect(flashes().slice(3)).toEqual([true, false])
})

test('one that has the keyboard already only comes up, as it may lie below others', () => {
  const { window, flashes } = windowInBack()
  const moveTop = vi.fn<() => void>()
  callUser(Object.assign(window, { isFocused: () => true, moveTop }))
  expect([moveTop.mock.calls.length, flashes()]).toEqual([1, []])
})

test('a press that was under way when a window came up does nothing there, but the host may click', async () => {
  vi.useFakeTimers()
  const { window } = windowInBack()
  callUser(window)
  vi.advanceTimersByTime(499)
  expect(takesMouse(window)).toBe(false)
  vi.advanceTimersByTime(1)
  expect(takesMouse(window)).toBe(true)

  const arrived: boolean[] = []
  const sendCommand = async () => void arrived.push(takesMouse(window))
  const tools = { isAttached: () => true, sendCommand }
  Object.assign(window.webContents, { isDestroyed: () => false, debugger: tools })
  // It goes on by itself, and soon needs its user again.
  for (let call = 0; call < 2; call++) {
    stopCalling(window)
    callUser(window)
  }
  await clickPage(window.webContents, { x: 1, y: 2 })
  expect(arrived).toEqual([true, true, true])
})
