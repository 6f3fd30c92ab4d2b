/** What only WeChat has: prompts between its three steps, and followers who must never be notified. */
import { bindAccount } from '../client/accounts.ts'
import { expect, test } from '../client/fixtures.ts'
import { addTask, closePlatformWindows, Execution } from '../client/publishing.ts'

const BACK_OFFICE = 'GET mp.weixin.qq.com/cgi-bin'
const PUBLIC_PAGES = 'GET mp.weixin.qq.com/s/*'
const PATIENCE = { timeout: 150_000 }
const UNNOTIFIED = { notified: false, grouped: false, scheduled: false }

test.describe.configure({ mode: 'parallel', timeout: 300_000 })

test('wechat_mp: each click has its own grant, through prompts, a scan and a crash', async ({
  startSignedIn,
  service,
  sites,
}) => {
  const { content, variants } = sites.platforms.wechat_mp
  const first = await startSignedIn()
  const task = addTask(service, await bindAccount(first, 'wechat_mp'), { images: 2, gif: true })
  const grants = () =>
    [...service.store.publishLeases.values()].find(({ taskId }) => taskId === task.id)?.grants
  const requests = (pattern: string) => sites.requests.list(pattern).length
  const homeVisits = requests(`${BACK_OFFICE}/home`)
  variants.add('use-statement').add('admin-scan')
  sites.faults.add(PUBLIC_PAGES, { kind: 'silent' }, Infinity)

  const execution = await Execution.start(first, task)
  const window = await execution.windowAt('admin-scan')
  expect(requests(`${BACK_OFFICE}/home`)).toBeGreaterThan(homeVisits)
  // The editor's button, the statement, and the editor's button again.
  expect([grants(), content.posts]).toEqual([3, []])
  await window.click({ role: 'button', name: '手机已扫码并确认' })
  await expect.poll(() => requests(PUBLIC_PAGES), PATIENCE).toBeGreaterThan(0)
  await first.stop('SIGKILL')
  sites.faults.clear()
  const writes = content.writingRequests.length

  const second = await startSignedIn()
  expect(await second.ask('publishing', 'recoverReceipt', task.id)).toMatchObject({ phase: 'done' })
  expect(task.row.status).toBe('published')
  expect(content.published()).toMatchObject([
    { url: task.row.publishedUrl, images: task.images, fields: UNNOTIFIED },
  ])
  expect(requests('GET */sz_mmbiz_gif/*')).toBeGreaterThan(0)
  expect([grants(), content.publishClicks, content.writingRequests.length]).toEqual([5, 1, writes])
})

test('wechat_mp: an open result is found over the home page, and nothing is sent past an obstacle', async ({
  signedIn: client,
  service,
  sites,
}) => {
  const { content } = sites.platforms.wechat_mp
  const account = await bindAccount(client, 'wechat_mp')
  const startWith = async (variant: string) => {
    sites.platforms.wechat_mp.showOnly(variant)
    const task = addTask(service, account, { images: 1 })
    return { task, execution: await Execution.start(client, task) }
  }

  content.review = 'pending'
  const reviewed = await startWith('source-prompt')
  await reviewed.execution.until({ stage: 'pending-review' })
  expect(await reviewed.execution.close()).toMatchObject({ phase: 'uncertain' })
  await closePlatformWindows(client)
  for (const post of content.posts) post.review = 'passed'
  await client.ask('publishing', 'watchResult', reviewed.task.id)
  await expect.poll(() => reviewed.task.row.status, PATIENCE).toBe('published')
  expect(content.posts).toMatchObject([
    { url: reviewed.task.row.publishedUrl, fields: { source: '无需声明', ...UNNOTIFIED } },
  ])

  for (const [variant, code] of [
    ['notification-locked', 'WX_NOTIFICATION_NOT_DISABLED'],
    ['keyword-prompt', 'WX_PUBLICATION_COMPLIANCE_PROMPT'],
  ] as const) {
    const { execution } = await startWith(variant)
    expect(await execution.ended()).toMatchObject({ failure: { code }, canFocus: true })
    await closePlatformWindows(client)
  }
  expect([content.posts.length, content.publishClicks]).toEqual([1, 1])
})
