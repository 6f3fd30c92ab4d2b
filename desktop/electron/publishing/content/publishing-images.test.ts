import { expect, test } from 'vitest'
import type { HttpFetch } from '../../core/http.ts'
import { loadPublishingImages, MAX_IMAGE_BYTES } from './publishing-images.ts'

const API = 'https://service.example'
const UPLOAD = `/uploads/${'a'.repeat(64)}.png`

const png = (length = 9) => Buffer.concat([Buffer.from('89504e470d0a1a0a', 'hex')], length)
const reply = (body: Buffer | ReadableStream, type = 'image/png') =>
  new Response(body, { headers: { 'content-type': type } })

function load(sources: string[], fetch: HttpFetch, signal?: AbortSignal) {
  const images = sources.map((src, index) => ({ src, marker: `m${index}`, alt: '' }))
  const content = { title: '', html: '', text: '', plain: '', formats: [], images }
  return loadPublishingImages(content, { apiBase: API, fetch, errorPrefix: 'ZH', signal })
}

test('uploads and inline images are loaded in their order', async () => {
  const gif = Buffer.from('GIF89a').toString('base64')
  const asked: object[] = []
  const { images } = await load([UPLOAD, `data:image/gif;base64,${gif}`], async (address, init) => {
    asked.push({ address, ...init })
    return reply(png(), 'image/png;q=1')
  })
  // Neither a token nor a session goes along.
  expect(asked).toEqual([{ address: API + UPLOAD, redirect: 'manual', signal: expect.anything() }])
  expect(images).toEqual([
    { marker: 'm0', alt: '', mime: 'image/png', base64: png().toString('base64') },
    { marker: 'm1', alt: '', mime: 'image/gif', base64: gif },
  ])
})

test.each([
  `https://other.example${UPLOAD}`,
  `${UPLOAD}?a`,
  '/api/auth/me',
  'data:image/jpg;base64,AAAA',
])('%s is never read', async (src) => {
  const loading = load([src], () => expect.unreachable())
  await expect(loading).rejects.toMatchObject({ code: 'ZH_IMAGE_SOURCE_UNSUPPORTED' })
})

test.each([
  ['a redirect', 'ZH_IMAGE_UNAVAILABLE', () => new Response(null, { status: 302 })],
  ['a false type', 'ZH_IMAGE_INVALID', () => reply(png(), 'image/jpeg')],
  ['a signature alone', 'ZH_IMAGE_INVALID', () => reply(png(8))],
  ['an empty file', 'ZH_IMAGE_TOO_LARGE', () => reply(png(0))],
  [
    'an endless file',
    'ZH_IMAGE_TOO_LARGE',
    () => reply(new ReadableStream({ pull: (body) => body.enqueue(png(65_536)) })),
  ],
  [
    'a broken transfer',
    'ZH_IMAGE_FETCH_FAILED',
    () => reply(new ReadableStream({ pull: (body) => body.error(new Error('reset')) })),
  ],
])('%s fails as %s', async (_what, code, answer) => {
  await expect(load([UPLOAD], async () => answer())).rejects.toMatchObject({ code })
})

test('all images share one budget', async () => {
  const halves = (extra: number) => {
    const sizes = [MAX_IMAGE_BYTES / 2, MAX_IMAGE_BYTES / 2 + extra]
    return load([UPLOAD, UPLOAD], async () => reply(png(sizes.shift())))
  }
  expect((await halves(0)).images).toHaveLength(2)
  await expect(halves(1)).rejects.toMatchObject({ code: 'ZH_IMAGE_TOO_LARGE' })
})

test('a stop is no failure of the network', async () => {
  const stop = new AbortController()
  const fetch = () => {
    stop.abort(new Error('stopped'))
    return Promise.reject(new Error('aborted'))
  }
  await expect(load([UPLOAD], fetch, stop.signal)).rejects.toThrow('stopped')
})
