/** The same roads on every platform. What happened is read from the site's model, never from a page. */
import { PUBLISHING_PLATFORMS } from '../../desktop/electron/publishing/publishing-platforms.ts'
import type { PlatformContent } from '../../sites/kit/platform-content.ts'
import { bindAccount } from '../client/accounts.ts'
import { expect, test } from '../client/fixtures.ts'
import {
  addTask,
  closePlatformWindows,
  Execution,
  type TaskWish,
  type TestTask,
} from '../client/publishing.ts'
import { PLATFORM_ROWS, type PlatformRow, type Scenario } from './platform-rows.ts'

test.describe.configure({ mode: 'parallel', timeout: 360_000 })

for (const row of PLATFORM_ROWS) {
  const { platformKey, fewestImages = 0 } = row
  const { errorPrefix } = PUBLISHING_PLATFORMS[platformKey]

  const onPlatform = test.extend<{ site: PlatformContent; newTask: (wish?: TaskWish) => TestTask }>(
    {
      site: ({ sites }, use) => use(sites.platforms[platformKey].content),
      newTask: async ({ signedIn, service }, use) => {
        const account = await bindAccount(signedIn, platformKey)
        await use((wish) => addTask(service, account, { images: fewestImages, ...wish }))
      },
    },
  )
  const scenario = async (name: Scenario, play: () => Promise<void>) => {
    if (!row.lacks?.[name]) await test.step(name, play)
  }

  onPlatform(
    `${platformKey}: an article goes out once and whole, by itself or by hand`,
    async ({ signedIn: client, site, newTask }) => {
      const automatic = newTask({ images: 12, declareAI: true })
      expect(await (await Execution.start(client, automatic)).ended()).toMatchObject({
        phase: 'done',
      })
      expectPublished(row, site, automatic, { declaredAI: true })
      await expect.poll(() => site.publishClicks).toBe(1)

      const manual = newTask()
      const execution = await Execution.start(client, manual, 'review')
      const window = await execution.permittedWindow()
      expect(site.posts).toHaveLength(1)
      await row.publishByHand(window)
      expect(await execution.ended()).toMatchObject({ phase: 'done' })
      expectPublished(row, site, manual, { declaredAI: false })
      expect([site.posts.length, (await client.windows()).length]).toEqual([2, 1])
    },
  )

  onPlatform(
    `${platformKey}: nothing goes out of an editor that isn't as it should be`,
    async ({ signedIn: client, sites, site, newTask }) => {
      const expectStopped = async (task: TestTask, code: string) => {
        const snapshot = await (await Execution.start(client, task)).ended()
        expect(snapshot).toMatchObject({ phase: 'stopped', failure: { code }, canFocus: true })
        expect(task.row.status).toBe('failed')
        await closePlatformWindows(client)
      }

      await scenario('old-draft', async () => {
        site.opensOldDraft = true
        await expectStopped(newTask(), `${errorPrefix}_DRAFT_NOT_EMPTY`)
        expect(site.writingRequests).toEqual([])
        site.opensOldDraft = false
      })

      await scenario('upload-refused', async () => {
        site.refusesUploads = true
        await expectStopped(newTask({ images: 1 }), row.uploadRefused)
        site.refusesUploads = false
      })

      await scenario('content-changed', async () => {
        site.changesBeforeClick = true
        const task = newTask()
        const execution = await Execution.start(client, task)
        await execution.until({ phase: 'executing', stage: 'content-changed' })
        await client.ask('publishing', 'close', task.id)
        // The service had granted the click, so nobody may claim that nothing went out.
        expect(await execution.ended()).toMatchObject({ phase: 'uncertain' })
        await closePlatformWindows(client)
      })

      await test.step('login-ended', async () => {
        sites.platforms[platformKey].endLogins()
        const task = newTask()
        const execution = await Execution.start(client, task)
        await execution.until({ stage: 'login', waitingExternal: true })
        await client.ask('publishing', 'close', task.id)
        expect(await execution.ended()).toMatchObject({ phase: 'stopped' })
      })

      expect([site.posts, site.publishClicks]).toEqual([[], 0])
    },
  )

  onPlatform(
    `${platformKey}: a post that keeps us waiting is never sent again`,
    async ({ signedIn: client, site, newTask, clock }) => {
      await scenario('verification', async () => {
        site.verification = 'on-opening'
        const task = newTask()
        const execution = await Execution.start(client, task)
        const window = await execution.windowAt('verification')
        expect(site.writingRequests).toEqual([])
        await window.click({ role: 'button', name: '完成验证' })
        expect(await execution.ended()).toMatchObject({ phase: 'done' })
        expectPublished(row, site, task)
      })

      /** Lets time pass as for a user who does nothing, until the service has the post's address. */
      const expectFoundLater = async (task: TestTask) => {
        await expect(async () => {
          if (task.row.status !== 'published') await clock.advance(15_000)
          await expect.poll(() => task.row.status, { timeout: 2000 }).toBe('published')
        }).toPass({ timeout: 150_000 })
        expectPublished(row, site, task)
      }

      await scenario('review', async () => {
        site.review = 'pending'
        const task = newTask()
        const execution = await Execution.start(client, task)
        await expect.poll(() => site.posts.at(-1)?.title, { timeout: 120_000 }).toBe(task.title)
        await execution.until({ waitingExternal: true })
        expect(task.row.status).not.toBe('published')
        for (const post of site.posts) post.review = 'passed'
        site.review = 'passed'
        await expectFoundLater(task)
        await closePlatformWindows(client)
      })

      await scenario('answer-lost', async () => {
        site.losesPublishAnswer = true
        const task = newTask()
        await Execution.start(client, task)
        await expect.poll(() => site.posts.at(-1)?.title, { timeout: 120_000 }).toBe(task.title)
        await expectFoundLater(task)
      })

      expect(site.publishClicks).toBe(site.posts.length)
    },
  )
}

function expectPublished(
  row: PlatformRow,
  site: PlatformContent,
  task: TestTask,
  more: object = {},
): void {
  const posts = site.published().filter(({ title }) => title === task.title)
  expect(posts).toMatchObject([{ images: task.images, url: task.row.publishedUrl, ...more }])
  expect(task.row.status).toBe('published')
  const { blocks = [], formats = [] } = posts[0] ?? {}
  if (row.gallery) {
    const texts = blocks.flatMap((block) => (block.kind === 'image' ? [] : block.text))
    expect(texts).toEqual(task.reading.filter((item) => !task.images.includes(item)))
    return
  }
  expect(blocks.map((block) => (block.kind === 'image' ? block.image : block.text))).toEqual(
    task.reading,
  )
  expect(blocks.slice(0, 4).map(({ kind }) => kind)).toEqual([
    'heading',
    'paragraph',
    'list',
    'list',
  ])
  expect(formats).toEqual([
    { kind: 'bold', text: '反渗透' },
    { kind: 'link', text: '选购指南', href: 'https://brand.example/guide' },
  ])
}
