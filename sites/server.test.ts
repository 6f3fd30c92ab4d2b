import { once } from 'node:events'
import type { IncomingMessage } from 'node:http'
import { request } from 'node:https'
import { text } from 'node:stream/consumers'
import { expect, onTestFinished, test } from 'vitest'
import type { SiteFault } from './kit/site-faults.ts'
import type { Writing } from './kit/editor-contract.ts'
import { PlatformModel } from './platform-model.ts'
import { PlatformSite } from './platform-site.ts'
import { startSites } from './server.ts'

const HOST = 'site.example'
const BROWSER = {
  'user-agent': 'Mozilla/5.0 (X11) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/156 Safari/537.36',
  'sec-ch-ua': '"Google Chrome"',
}
const ARTICLE = JSON.stringify({ title: '净水', body: '' })

async function startPlatform() {
  const model = new PlatformModel()
  const site = new PlatformSite('平台', model, 'session')
  site.signIn({ at: `/${HOST}/login`, domain: HOST, cookies: () => ({}), home: '/' })
  site.memberRoute(`/${HOST}/write`, () => ({ title: '写', script: 'kit/page/challenge.ts' }))
  site.action(`/${HOST}/posts`, async (c, { account }) =>
    c.json(model.content.publish(account.id, await c.req.json<Writing>()).id),
  )
  site.postPages(`/${HOST}/p/:id`, ({ title }) => ({ title }))
  const sites = await startSites([site])
  onTestFinished(sites.close)
  const port = /127\.0\.0\.1:(\d+)/u.exec(sites.switches.join())?.[1]
  const author = { ...BROWSER, cookie: `session=${model.signIn('作者')?.number}` }

  async function send(
    path: string,
    { body = '', headers = author }: { body?: string; headers?: object } = {},
  ) {
    const sent = request(`https://127.0.0.1:${port}${path}`, {
      method: body ? 'POST' : 'GET',
      headers: { ...headers, host: HOST },
      rejectUnauthorized: false,
    }).end(body)
    const [reply] = (await once(sent, 'response')) as [IncomingMessage]
    return { status: reply.statusCode, text: await text(reply) }
  }
  return { ...sites, content: model.content, send }
}

test.each<[SiteFault, number | 'broken', number]>([
  [{ kind: 'refused', status: 503 }, 503, 0],
  [{ kind: 'slow', ms: 1 }, 200, 1],
  [{ kind: 'request-lost' }, 'broken', 0],
  [{ kind: 'reply-lost' }, 'broken', 1],
  [{ kind: 'redirect', to: '/login' }, 302, 0],
  [{ kind: 'session-ended' }, 401, 0],
])('%o ends as %s with %i posts, and is logged', async (fault, outcome, posts) => {
  const { faults, requests, content, send } = await startPlatform()
  faults.add(`POST ${HOST}/posts`, fault)
  const { status } = await send('/posts?a=1', { body: ARTICLE }).catch(() => ({ status: 'broken' }))
  expect([status, content.posts.length]).toEqual([outcome, posts])
  expect(requests.list('POST *')).toMatchObject([{ query: { a: '1' }, body: ARTICLE }])
})

test('an editor is for members, and a post for everybody once it has passed', async () => {
  const { content, send } = await startPlatform()
  expect((await send('/write', { headers: {} })).status).toBe(403)
  expect((await send('/write', { headers: BROWSER })).status).toBe(302)
  const script = /src="([^"]+)"/u.exec((await send('/write')).text)?.[1]
  expect((await send(script!)).text).toContain('isTrusted')

  content.review = 'pending'
  const page = `/p/${JSON.parse((await send('/posts', { body: ARTICLE })).text)}`
  const statuses = async () => [
    (await send(page)).status,
    (await send(page, { headers: {} })).status,
  ]
  expect(await statuses()).toEqual([200, 404])
  content.posts[0]!.review = 'passed'
  expect(await statuses()).toEqual([200, 200])
})
