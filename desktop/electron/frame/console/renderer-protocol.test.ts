import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, describe, expect, test } from 'vitest'
import type { HttpInit } from '../../core/http.ts'
import { sharedTemporaryFolder } from '../../core/testing.ts'
import { createRendererHandler } from './renderer-protocol.ts'

const SERVICE = 'https://service.example'
const BUCKET = 'https://brand-media.oss-cn-hangzhou.aliyuncs.com/x.png'

const folder = sharedTemporaryFolder()
const distDir = join(folder, 'dist')
beforeAll(() => {
  mkdirSync(join(distDir, 'assets'), { recursive: true })
  writeFileSync(join(distDir, 'index.html'), 'console')
  writeFileSync(join(distDir, 'page.html'), '<head></head>')
  writeFileSync(join(distDir, 'assets/app.js'), 'script')
  writeFileSync(join(folder, 'secret.txt'), 'secret')
  symlinkSync(join(folder, 'secret.txt'), join(distDir, 'way-out.txt'))
})

/** A service that answers from a list and remembers what it was asked. */
function service(...replies: Response[]) {
  const asked: {
    url: string
    method?: string
    headers: object
    body: string
    redirect?: string
  }[] = []
  const handle = createRendererHandler({
    distDir,
    apiBase: SERVICE,
    async fetch(url, { method, headers, body, redirect }: HttpInit = {}) {
      asked.push({
        url,
        method,
        headers: Object.fromEntries(new Headers(headers)),
        body: Buffer.concat((body ?? []) as Uint8Array[]).toString(),
        redirect,
      })
      const reply = replies.shift()
      if (!reply) throw new Error('the service is away')
      return reply
    },
  })
  return { asked, handle }
}

describe('console files', () => {
  const { handle } = service()

  test.each([
    ['vyr://app/platform-accounts', 200, 'console'],
    [
      'vyr://app/page.html',
      200,
      `<head><meta name="vyr-service-origin" content="${SERVICE}"></head>`,
    ],
    ['vyr://app/assets/app.js', 200, 'script'],
    ['vyr://app/assets/missing', 404, 'Not found'],
    ['vyr://app/missing.png', 404, 'Not found'],
    ['vyr://app/a%2F..%2F..%2Fsecret.txt', 400, 'Invalid path'],
    ['vyr://app/%5C..%5Csecret.txt', 400, 'Invalid path'],
    ['vyr://app/way-out.txt', 403, 'Invalid path'],
    ['vyr://other/', 404, 'Unknown app host'],
    ['vyr://app:80/', 404, 'Unknown app host'],
  ])('%s answers %i', async (url, status, text) => {
    const reply = await handle(new Request(url))
    expect([reply.status, await reply.text()]).toEqual([status, text])
  })

  test('the console may run its own scripts only, and is never kept from the last version', async () => {
    const { headers } = await handle(new Request('vyr://app/'))
    expect(headers.get('content-security-policy')).toContain("script-src 'self';")
    expect(headers.get('cache-control')).toBe('no-store')
    expect((await handle(new Request('vyr://app/', { method: 'POST' }))).status).toBe(405)
  })
})

describe('requests to the service', () => {
  test('carry the login but nothing of the browser, and their replies can run nothing', async () => {
    const { asked, handle } = service(
      new Response('{}', {
        status: 201,
        headers: { 'set-cookie': 'a=1', 'content-encoding': 'gzip', 'content-length': '9' },
      }),
    )
    const reply = await handle(
      new Request('vyr://app/api/articles?x=%E5%93%81', {
        method: 'POST',
        body: '{"title":"净水"}',
        headers: {
          authorization: 'Bearer token',
          cookie: 'a=1',
          origin: 'vyr://app',
          referer: 'vyr://app/',
          'x-vyr-desktop-info': 'forged',
        },
      }),
    )
    expect(asked).toEqual([
      {
        url: `${SERVICE}/api/articles?x=%E5%93%81`,
        method: 'POST',
        headers: {
          authorization: 'Bearer token',
          'content-type': 'text/plain;charset=UTF-8',
        },
        body: '{"title":"净水"}',
        redirect: 'manual',
      },
    ])
    expect(reply.status).toBe(201)
    expect(Object.fromEntries(reply.headers)).toEqual({
      'content-security-policy': "default-src 'none'; sandbox",
      'content-type': 'text/plain;charset=UTF-8',
      'x-content-type-options': 'nosniff',
    })
  })

  const redirect = (location: string) => new Response(null, { status: 302, headers: { location } })

  test('an upload may lead once to the media store, which learns the wanted range only', async () => {
    const { asked, handle } = service(
      redirect(BUCKET),
      new Response('part', { status: 206, headers: { 'content-length': '4' } }),
    )
    const reply = await handle(
      new Request('vyr://app/uploads/x.png', {
        headers: { authorization: 'Bearer token', range: 'bytes=0-3', accept: 'image/*' },
      }),
    )
    expect(asked.map(({ url, headers, redirect: mode }) => ({ url, headers, mode }))).toEqual([
      {
        url: `${SERVICE}/uploads/x.png`,
        headers: { accept: 'image/*', range: 'bytes=0-3' },
        mode: 'manual',
      },
      { url: BUCKET, headers: { range: 'bytes=0-3' }, mode: 'error' },
    ])
    expect([reply.status, await reply.text()]).toEqual([206, 'part'])
    expect(reply.headers.get('content-length')).toBe('4')
  })

  test.each([
    ['an API reply', 'vyr://app/api/x', BUCKET],
    ['an explicit port', 'vyr://app/uploads/x', BUCKET.replace('.com/', '.com:443/')],
    ['plain HTTP', 'vyr://app/uploads/x', BUCKET.replace('https', 'http')],
    ['another host', 'vyr://app/uploads/x', 'https://aliyuncs.com.evil.example/x'],
    ['a host that only ends alike', 'vyr://app/uploads/x', 'https://x.y.oss-a.aliyuncs.com/x'],
  ])('a redirect is refused for %s', async (_what, url, location) => {
    const { asked, handle } = service(redirect(location))
    const reply = await handle(new Request(url))
    expect([reply.status, await reply.json()]).toEqual([502, { error: 'API 重定向未被允许' }])
    expect(asked).toHaveLength(1)
  })

  test('a service that is away gets a reply that the console can show', async () => {
    const reply = await service().handle(new Request('vyr://app/api/x'))
    expect([reply.status, await reply.json()]).toEqual([
      502,
      { error: '桌面资源或 API 暂不可用，请检查构建及服务配置' },
    ])
  })
})
