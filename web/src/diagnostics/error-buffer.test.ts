import { afterEach, expect, test, vi } from 'vitest'
import { RendererErrorBuffer } from './error-buffer.ts'

afterEach(() => void vi.useRealTimers())

test('entries are written newest first, in Beijing time and without secrets', () => {
  vi.useFakeTimers({ now: new Date('2026-02-28T16:30:00.250Z') })
  const buffer = new RendererErrorBuffer(80, 160_000)
  buffer.record('api.network', 'token=abc')
  buffer.record('window error!', new TypeError('x is undefined'), 'at /home/ada/a.js')
  expect(buffer.snapshot()).toEqual({
    checkpoint: 2,
    latestErrorSummary: 'TypeError: x is undefined',
    logContent: [
      '2026-03-01T00:30:00.250+08:00 [renderer] [windowerror] TypeError: x is undefined',
      'at /home/[USER]/a.js',
      '2026-03-01T00:30:00.250+08:00 [renderer] [api.network] token="[REDACTED]"',
    ].join('\n'),
  })
})

test('the oldest entries give way, by number and by length', () => {
  const buffer = new RendererErrorBuffer(3, 10)
  for (const message of ['a', 'b', 'c', 'd']) buffer.record('x', message)
  expect(buffer.snapshot().logContent.match(/[a-d]$/gmu)).toEqual(['d', 'c', 'b'])
  buffer.record('x', 'eeeee', 'ffff')
  expect(buffer.snapshot().logContent.match(/\w+$/gmu)).toEqual(['eeeee', 'ffff', 'd'])
})

test('what was sent goes, what came meanwhile stays', () => {
  const buffer = new RendererErrorBuffer(80, 160_000)
  buffer.record('x', 'sent')
  const { checkpoint } = buffer.snapshot()
  buffer.record('x', 'new')
  buffer.clearThrough(checkpoint)
  expect(buffer.snapshot()).toMatchObject({ checkpoint: 2, latestErrorSummary: 'new' })
  buffer.clear()
  expect(buffer.snapshot()).toEqual({ checkpoint: 2, latestErrorSummary: '', logContent: '' })
})

test.each([
  ['a refused request', { status: 404 }],
  ['a cancelled one', new DOMException('', 'AbortError')],
  ['an expired login', { code: 'SESSION_EXPIRED' }],
  ['what the user cancelled', new Error('用户取消了操作')],
  ['a blank text', ' '],
])('%s is not recorded', (_what, error) => {
  const buffer = new RendererErrorBuffer(80, 160_000)
  buffer.record('x', error)
  expect(buffer.snapshot().checkpoint).toBe(0)
})
