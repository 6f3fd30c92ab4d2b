import { afterEach, expect, test, vi } from 'vitest'
import { call, path } from './call.ts'

afterEach(() => vi.unstubAllGlobals())

/** The request as it would leave the browser. */
async function sentBy(send: () => Promise<unknown>) {
  const requests: Request[] = []
  vi.stubGlobal('fetch', (address: string, options: RequestInit) => {
    requests.push(new Request(address, options))
    return Promise.resolve(new Response())
  })
  await send()
  const request = requests[0]!
  const address = request.url.slice(location.origin.length)
  const headers = Object.fromEntries(request.headers)
  return { request: `${request.method} ${address}`, headers, body: await request.text() }
}

test('an inserted value stays one segment of the address', async () => {
  const sent = await sentBy(() => call('DELETE', path`/words/${'价格/优惠?x=1'}/check`))
  expect(sent).toEqual({
    request: `DELETE /api/words/${encodeURIComponent('价格/优惠?x=1')}/check`,
    headers: {},
    body: '',
  })
})

test('a query holds what is given, in that order', async () => {
  const query = { page: 1, search: '', userId: undefined, recordId: ['a b', 'c&d'] }
  const sent = await sentBy(() => call('GET', '/records', { query }))
  expect(sent.request).toBe('GET /api/records?page=1&search=&recordId=a+b&recordId=c%26d')
  expect((await sentBy(() => call('GET', '/records', { query: { day: undefined } }))).request).toBe(
    'GET /api/records',
  )
})

test('a write carries its keys and its body as JSON', async () => {
  const body = { title: '标题', note: undefined }
  const keys = { idempotencyKey: 'request-1', articleKey: 'vyrak_1' }
  expect(await sentBy(() => call('POST', '/articles', { body, ...keys }))).toEqual({
    request: 'POST /api/articles',
    headers: {
      'content-type': 'application/json',
      'idempotency-key': 'request-1',
      'x-vyr-article-key': 'vyrak_1',
    },
    body: '{"title":"标题"}',
  })
})
