import { afterEach, expect, test, vi } from 'vitest'
import { call, path, write } from './call.ts'
import { recordRequests, type SentRequest } from './testing/sent-requests.ts'

afterEach(() => vi.unstubAllGlobals())

async function sentBy(send: () => Promise<unknown>): Promise<SentRequest | undefined> {
  const requests = recordRequests()
  await send()
  return requests[0]
}

test('an inserted value stays one segment of the address', async () => {
  const sent = await sentBy(() => call('DELETE', path`/words/${'价格/优惠?x=1'}/check`))
  expect(sent).toMatchObject({
    line: `DELETE /api/words/${encodeURIComponent('价格/优惠?x=1')}/check`,
    headers: {},
    body: '',
  })
})

test('a query holds what is given, in that order', async () => {
  const query = { page: 1, search: '', userId: undefined, recordId: ['a b', 'c&d'] }
  const sent = await sentBy(() => call('GET', '/records', { query }))
  expect(sent?.line).toBe('GET /api/records?page=1&search=&recordId=a+b&recordId=c%26d')
  const plain = await sentBy(() => call('GET', '/records', { query: { day: undefined } }))
  expect(plain?.line).toBe('GET /api/records')
})

test('a write carries its keys and its body as JSON', async () => {
  const body = { title: '标题', note: undefined }
  const keys = { idempotencyKey: 'request-1', articleKey: 'vyrak_1' }
  expect(await sentBy(() => call('POST', '/articles', { body, ...keys }))).toEqual({
    line: 'POST /api/articles',
    headers: {
      'content-type': 'application/json',
      'idempotency-key': 'request-1',
      'x-vyr-article-key': 'vyrak_1',
    },
    body: '{"title":"标题"}',
    signal: undefined,
  })
})

test('a row that the service no longer has is deleted; a proxy can say nothing of it', async () => {
  const answers = [
    Response.json({ error: '内容不存在' }, { status: 404 }),
    new Response('<h1>Not Found</h1>', { status: 404 }),
  ]
  vi.stubGlobal('fetch', async () => answers.shift())
  await expect(write('DELETE', '/rows/a')).resolves.toBeUndefined()
  await expect(write('DELETE', '/rows/a')).rejects.toThrow()
})

test('one missing row says nothing of the others that were to be deleted with it', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ error: '内容不存在' }, { status: 404 }))
  const removeRows = (...ids: string[]) => write('DELETE', '/rows', { body: { ids } })
  await expect(removeRows('a')).resolves.toBeUndefined()
  await expect(removeRows('a', 'b')).rejects.toThrow('内容不存在')
})
