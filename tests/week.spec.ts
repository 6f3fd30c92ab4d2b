/** A daily plan with nobody at the screen, on a line that fails once a day before anything went out. */
import type { Fault } from '../service/faults.ts'
import type { SiteFault } from '../sites/kit/site-faults.ts'
import { bindAccount } from './client/accounts.ts'
import { DAY, HOUR, SECOND } from './client/clock.ts'
import { expect, test } from './client/fixtures.ts'
import { AUTOMATIC, enablePlan } from './client/publishing-queue.ts'
import { waitFor } from './client/wait.ts'

const PLATFORMS = ['zhihu', 'csdn', 'netease', 'baijiahao'] as const
const EDITOR = 'GET zhuanlan.zhihu.com/write'
const PROXY_PAGE = '<html><body><h1>Bad Gateway</h1></body></html>'

const ENDS = new Set(['published', 'failed', 'uncertain'])

/** What fails on each day: the request for leave to publish, or the first page of an editor. */
const WEEK: ['submit' | 'editor', Fault & SiteFault][] = [
  ['submit', { kind: 'request-lost' }],
  ['editor', { kind: 'request-lost' }],
  ['submit', { kind: 'refused', status: 502, body: PROXY_PAGE }],
  ['editor', { kind: 'refused', status: 504 }],
  ['submit', { kind: 'slow', ms: 25 * SECOND }],
  ['submit', { kind: 'reply-lost' }],
  ['submit', { kind: 'refused', status: 429, body: PROXY_PAGE }],
]

test.describe.configure({ timeout: HOUR })

test('each account gets its article every day of a week @long', async ({
  signedIn: client,
  service,
  sites,
  clock,
}) => {
  const { store, faults, calls } = service
  const accounts = []
  for (const platformKey of PLATFORMS) accounts.push(await bindAccount(client, platformKey))
  store.publishTasks.clear()
  await enablePlan(client, accounts, clock)
  await client.ask('publishing', 'queueStart', AUTOMATIC)
  const rows = () => [...store.publishTasks.values()]
  const requests = {
    submit: () => calls.filter((call) => call.endsWith('/submit')).length,
    editor: () => sites.requests.list(EDITOR).length,
  }

  for (const [day, [request, fault]] of WEEK.entries()) {
    if (day > 0) await clock.advance(DAY)
    const before = requests[request]()
    if (request === 'submit') faults.add('POST /api/desktop/publish-queue/:taskId/submit', fault)
    // The browser asks once more by itself where a connection ends.
    else sites.faults.add(EDITOR, fault, 2)

    const wanted = PLATFORMS.length * (day + 1)
    const ends = () => rows().map(({ status, error }) => status + error)
    await waitFor(
      () => `the end of day ${day + 1}: ${ends().join()}`,
      async () => {
        const underWay = rows().filter(({ status }) => !ENDS.has(status))
        // Time that is moved under a task would run out on its steps.
        if (underWay.some(({ status }) => status !== 'queued')) return false
        if (underWay.length === 0 && rows().length === wanted) return true
        await clock.advance(5 * SECOND)
        return false
      },
      HOUR,
    )
    expect(ends()).toEqual(Array.from({ length: wanted }, () => 'published'))
    const usual = request === 'submit' ? PLATFORMS.length : 1
    expect(requests[request]() - before).toBeGreaterThan(usual)
  }
  for (const platformKey of PLATFORMS) {
    const titles = sites.platforms[platformKey].content.posts.map(({ title }) => title)
    expect([titles.length, new Set(titles).size]).toEqual([WEEK.length, WEEK.length])
  }
})
