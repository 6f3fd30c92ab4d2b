/** What only the platforms that publish in staged steps have. */
import { PUBLISHING_PLATFORMS } from '../../desktop/electron/publishing/publishing-platforms.ts'
import { bindAccount } from '../client/accounts.ts'
import { SECOND } from '../client/clock.ts'
import { expect, test } from '../client/fixtures.ts'
import { addTask, closePlatformWindows, Execution } from '../client/publishing.ts'

const OBSTACLES = [
  ['baijiahao', 'script-always-reset', 'BJH_STARTUP_SCRIPT_NETWORK_FAILED'],
  ['bilibili', 'daily-quota', 'BL_DAILY_QUOTA_EXCEEDED'],
  ['dayu', 'second-publish-button', 'DY_SUBMIT_AMBIGUOUS'],
] as const

const PUBLIC_PAGES = 'www.bilibili.com/opus/*'

test.describe.configure({ mode: 'parallel', timeout: 240_000 })

test('an obstacle in the editor stops the task before anything is granted', async ({
  signedIn: client,
  service,
  sites,
}) => {
  for (const [platformKey, variant, code] of OBSTACLES) {
    const { variants, content } = sites.platforms[platformKey]
    const task = addTask(service, await bindAccount(client, platformKey))
    variants.add(variant)
    const execution = await Execution.start(client, task)
    expect(await execution.ended()).toMatchObject({ phase: 'stopped', failure: { code } })
    expect([content.posts, content.publishClicks]).toEqual([[], 0])
    await closePlatformWindows(client)
  }
})

for (const platformKey of ['baijiahao', 'wechat_mp'] as const) {
  test(`${platformKey}: a refusal is told, and a button that stays grey isn't waited for`, async ({
    signedIn: client,
    service,
    sites,
    clock,
  }) => {
    const { content, variants } = sites.platforms[platformKey]
    const { errorPrefix } = PUBLISHING_PLATFORMS[platformKey]
    const account = await bindAccount(client, platformKey)
    const start = () => Execution.start(client, addTask(service, account, { images: 1 }))

    content.refusal = '操作频繁，请稍后再试'
    expect(await (await start()).ended()).toMatchObject({
      phase: 'uncertain',
      failure: { code: `${errorPrefix}_VERIFICATION_REQUIRED` },
      canFocus: true,
    })
    await closePlatformWindows(client)

    variants.add('too-long')
    const execution = await start()
    // A step for each look at the page.
    const poll = async () => {
      await clock.advance(SECOND / 2)
      return (await execution.status()).phase
    }
    await expect.poll(poll, { timeout: 150_000, intervals: [20] }).toBe('stopped')
    expect(await execution.ended()).toMatchObject({ canFocus: true })
    expect([content.posts, content.publishClicks]).toEqual([[], 1])
  })
}

test('a Bilibili post that was reached before a crash is verified after the restart', async ({
  startSignedIn,
  service,
  sites,
}) => {
  const { content } = sites.platforms.bilibili
  const first = await startSignedIn()
  const task = addTask(service, await bindAccount(first, 'bilibili'), { images: 1 })
  sites.faults.add(`GET ${PUBLIC_PAGES}`, { kind: 'silent' }, Infinity)
  await Execution.start(first, task)
  const publicReads = () => sites.requests.list(`GET ${PUBLIC_PAGES}`).length
  await expect.poll(publicReads, { timeout: 150_000 }).toBeGreaterThan(0)
  await first.stop('SIGKILL')
  sites.faults.clear()
  const writes = content.writingRequests.length

  const second = await startSignedIn()
  // It may have begun to look by itself, and then refuses to do so twice.
  const recover = async () => {
    await second.ask('publishing', 'recoverReceipt', task.id).catch(() => {})
    return task.row.status
  }
  await expect.poll(recover, { timeout: 150_000 }).toBe('published')
  expect(content.posts).toMatchObject([{ url: task.row.publishedUrl }])
  expect(content.writingRequests).toHaveLength(writes)
})
