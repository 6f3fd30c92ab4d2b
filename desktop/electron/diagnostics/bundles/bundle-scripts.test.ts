import { expect, test } from 'vitest'
import { sha256 } from '../../core/digest.ts'
import type { HttpFetch } from '../../core/http.ts'
import { collectScripts, diagnosticScriptUrl } from './bundle-scripts.ts'

test.each([
  ['https://static.zhihu.com/a.js?token=1&V=2&x=3#y', 'https://static.zhihu.com/a.js?V=2'],
  ['https://zhihu.com:443/a.MJS', 'https://zhihu.com/a.MJS'],
  [`https://zhihu.com/a.js?v=${'1'.repeat(160)}`, 'https://zhihu.com/a.js'],
  ['https://notzhihu.com/a.js', null],
  ['https://zhihu.com.example/a.js', null],
  ['http://zhihu.com/a.js', null],
  ['https://zhihu.com:8443/a.js', null],
  ['https://me:secret@zhihu.com/a.js', null],
  ['https://zhihu.com/a.json', null],
  ['a.js', null],
])('reads the address %s', (address, url) => {
  expect(diagnosticScriptUrl(address)).toBe(url)
})

const MEMORY_BYTES = 96 * 1024 * 1024
const script = (body: string, status = 200, type = 'text/javascript'): Response =>
  new Response(body, { status, headers: { 'content-type': type } })

async function collect(fetch: HttpFetch, heldBytes = 0, signal = new AbortController().signal) {
  const [entry] = await collectScripts(['https://zhihu.com/a.js'], { fetch, heldBytes, signal })
  const { source, url: _url, ...rest } = entry!
  return source ? { ...rest, source: Buffer.concat(source.pieces).toString() } : rest
}

test.each([
  [
    'a script without its secrets',
    () => script('token="planted"'),
    {
      status: 'captured',
      source: 'token="[REDACTED]"',
      sha256: sha256('token="[REDACTED]"'),
    },
  ],
  ['a refusal', () => script('', 403), { status: 'http-403' }],
  ['a page', () => script('<p>', 200, 'text/html'), { status: 'unexpected-content-type' }],
  [
    'a failure',
    () => {
      throw new TypeError('redirected')
    },
    { status: 'fetch-failed' },
  ],
])('lists %s', async (_what, answer, entry) => {
  expect(await collect(async () => answer())).toEqual(entry)
})

test('a script that is too much for the memory is left out whole', async () => {
  const fetch = async (): Promise<Response> => script('abc')
  expect(await collect(fetch, MEMORY_BYTES - 3)).toMatchObject({ status: 'captured' })
  expect(await collect(fetch, MEMORY_BYTES - 2)).toEqual({
    status: 'capture-memory-budget',
    observedBytes: 3,
  })
})

test('what is not there in time is listed as such', async () => {
  const fetch: HttpFetch = async (_url, init) => {
    init?.signal?.throwIfAborted()
    return script('')
  }
  expect(await collect(fetch, 0, AbortSignal.abort())).toEqual({ status: 'time-limit' })
})
