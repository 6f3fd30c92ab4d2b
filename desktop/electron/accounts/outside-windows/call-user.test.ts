import { EventEmitter } from 'node:events'
import type { BrowserWindow } from 'electron'
import { expect, test, vi } from 'vitest'
import { callUser, stopCalling } from './call-user.ts'

function windowInBack() {
  const flashFrame = vi.fn<(isCalling: boolean) => void>()
  const nothing = () => {}
  const shown = { showInactive: nothing, moveTop: nothing, flashFrame }
  const state = { isFocused: () => false, isDestroyed: () => false }
  const events = new EventEmitter()
  const window = Object.assign(events, shown, state) as unknown as BrowserWindow
  return { window, events, flashes: () => flashFrame.mock.calls.flat() }
}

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
