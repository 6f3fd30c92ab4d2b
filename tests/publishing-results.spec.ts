import { bindAccount } from './client/accounts.ts'
import { DAY, MINUTE } from './client/clock.ts'
import { expect, test } from './client/fixtures.ts'
import { addTask, closePlatformWindows, Execution } from './client/publishing.ts'

test('a post whose window was lost is proved after a restart and rechecked a week later, all without writing', async ({
  signedIn: client,
  startSignedIn,
  service,
  sites,
  clock,
}) => {
  test.setTimeout(240_000)
  const site = sites.platforms.zhihu.content
  site.review = 'pending'
  const task = addTask(service, await bindAccount(client, 'zhihu'))
  const execution = await Execution.start(client, task)
  // The stage alone is ahead of the site: it begins with the click, while the post is still on its way.
  await expect.poll(() => site.posts, { timeout: 150_000 }).toHaveLength(1)
  await execution.until({ phase: 'executing', stage: 'verifying' })
  await closePlatformWindows(client)
  expect(await execution.ended()).toMatchObject({
    phase: 'uncertain',
    receiptFollowup: { state: 'waiting' },
  })
  await client.stop()
  const written = [...site.writingRequests]

  for (const post of site.posts) post.review = 'passed'
  await clock.advance(MINUTE)
  const next = await startSignedIn()
  await next.ask('publishing', 'status', task.id)
  await expect.poll(() => task.row.status, { timeout: 60_000 }).toBe('published')
  expect(task.row.publishedUrl).toBe(site.posts[0]?.url)

  await clock.advance(7 * DAY + MINUTE)
  await expect
    .poll(() => task.row.recheckSummary?.[7], { timeout: 60_000 })
    .toMatchObject({ status: 'completed', state: 'alive' })
  expect([site.posts.length, site.writingRequests]).toEqual([1, written])
})
