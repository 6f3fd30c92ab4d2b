import { EventEmitter } from 'node:events'
import { afterEach, expect, test, vi } from 'vitest'
import { bindPlatformWindowClose, type PageWindow } from './platform-window-close.ts'

afterEach(() => vi.useRealTimers())

test.each([
  ['whose page hangs goes all the same', false],
  ['that stays on purpose stays', true],
])('a window %s', (_what, defaultPrevented) => {
  vi.useFakeTimers()
  const destroy = vi.fn<() => void>()
  const window = Object.assign(new EventEmitter(), {
    webContents: new EventEmitter(),
    isDestroyed: () => false,
    destroy,
  })
  bindPlatformWindowClose(window as unknown as PageWindow)
  window.emit('close', { defaultPrevented })
  expect(destroy).not.toHaveBeenCalled()
  vi.advanceTimersByTime(5000)
  expect(destroy).toHaveBeenCalledTimes(defaultPrevented ? 0 : 1)
})
