import { PassThrough } from 'node:stream'
import { setImmediate } from 'node:timers/promises'
import { afterEach, expect, test } from 'vitest'
import { toWebStream } from './web-stream.ts'

const uncaught: unknown[] = []
const collect = (error: unknown): void => void uncaught.push(error)

afterEach(() => {
  process.off('uncaughtException', collect)
})

test('a reader that leaves at once ends the source, and what had arrived harms nobody', async () => {
  process.on('uncaughtException', collect)
  const source = new PassThrough()
  const closed = new Promise((resolve) => source.once('close', resolve))
  source.end('arrived')
  const stream = toWebStream(source)
  await Promise.resolve()
  await stream.cancel()
  await closed
  await setImmediate()
  expect([source.destroyed, uncaught]).toEqual([true, []])
})

test('a source that breaks tells the reader why, after all that it had sent', async () => {
  const source = new PassThrough()
  const reader = toWebStream(source).getReader()
  source.write('first')
  expect(String((await reader.read()).value)).toBe('first')
  source.destroy(new Error('cut off'))
  await expect(reader.read()).rejects.toThrow('cut off')
})
