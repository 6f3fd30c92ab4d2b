import { expect, test } from 'vitest'
import { insertText } from './native-keys.ts'

test('a text that the page never answers for does not outlast the run', async () => {
  const stop = new AbortController()
  const browser = { window: { webContents: { insertText: () => new Promise(() => {}) } } }
  const inserting = insertText({ browser: browser as never, signal: stop.signal }, '正文')
  stop.abort(new Error('stopped'))
  await expect(inserting).rejects.toThrow('stopped')
})
