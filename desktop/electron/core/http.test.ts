import { EventEmitter } from 'node:events'
import { Readable } from 'node:stream'
import { net, type ClientRequest } from 'electron'
import { expect, test, vi } from 'vitest'
import { httpFetch } from './http.ts'
import { discardBody } from './response-body.ts'

/** What a browser makes of the answers of real servers. */
function answerNextRequest(answer: object) {
  const request = Object.assign(new EventEmitter(), {
    abort: vi.fn<() => void>(),
    write: vi.fn<(body: Buffer) => void>(),
    end() {
      const message = Object.assign(Readable.from([Buffer.from('body')]), answer)
      setImmediate(() => request.emit('response', message))
    },
  })
  vi.spyOn(net, 'request').mockReturnValueOnce(request as unknown as ClientRequest)
  return request
}

test('headers and reasons in Chinese are no obstacle', async () => {
  const headers = { 'content-disposition': 'inline; filename="封面.png"' }
  answerNextRequest({ statusCode: 200, statusMessage: '成功', headers })
  const reply = await httpFetch('https://site.example')
  const disposition = Buffer.from(reply.headers.get('content-disposition')!, 'latin1').toString()
  expect([await reply.text(), disposition]).toEqual(['body', headers['content-disposition']])
})

test('a body in pieces is written once, since every write copies all before it', async () => {
  const { write } = answerNextRequest({ statusCode: 200, headers: {} })
  const body = ['one ', 'two ', 'three'].map((piece) => Buffer.from(piece))
  await httpFetch('https://site.example', { method: 'POST', body })
  expect(write.mock.calls).toEqual([[Buffer.from('one two three')]])
})

test('a large body leaves the host turns while it is joined, and may be called off meanwhile', async () => {
  const request = vi.spyOn(net, 'request').mockClear()
  const calledOff = new AbortController()
  setImmediate(() => calledOff.abort(new Error('called off')))
  const body = Array.from({ length: 4 }, () => new Uint8Array(1024 * 1024))
  const sending = httpFetch('https://site.example', {
    method: 'POST',
    body,
    signal: calledOff.signal,
  })
  await expect(sending).rejects.toThrow('called off')
  expect(request).not.toHaveBeenCalled()
})

test('an answer that nobody reads to its end gives its connection back', async () => {
  const { abort } = answerNextRequest({ statusCode: 200, headers: {} })
  await discardBody(await httpFetch('https://site.example'))
  await vi.waitFor(() => expect(abort).toHaveBeenCalled())
})

test('an answer with a status that there is not fails as a request', async () => {
  const { abort } = answerNextRequest({ statusCode: 999, headers: {} })
  await expect(httpFetch('https://site.example')).rejects.toThrow(RangeError)
  expect(abort).toHaveBeenCalled()
})
