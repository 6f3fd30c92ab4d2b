/** The same roads on every platform. What happened is read from the site's model, never from a page. */
import { PUBLISHING_PLATFORMS } from '../../desktop/electron/publishing/publishing-platforms.ts'
import type { PlatformContent, Post } from '../../sites/kit/platform-content.ts'
import { CLUTTER, type Clutter } from '../../sites/kit/clutter.ts'
import { SiteTempo } from '../../sites/kit/site-tempo.ts'
import { bindAccount } from '../client/accounts.ts'
import { MINUTE } from '../client/clock.ts'
import { expect, test } from '../client/fixtures.ts'
import {
  addTask,
  closePlatformWindows,
  Execution,
  untilStagedGuard,
  type TaskWish,
  type TestTask,
} from '../client/publishing.ts'
import { expectEnd, expectPublished, letTimePass, PATIENCE } from './outcome.ts'
import { PLATFORM_ROWS, type Scenario } from './platform-rows.ts'

test.describe.configure({ mode: 'parallel', timeout: 360_000 })

const CLUTTER_KINDS = (process.env['CLUTTER']?.split(',') as Clutter[] | undefined) ?? CLUTTER

const OLDER_DRAFT = {
  title: '上次没写完的草稿',
  body: '<p>这是作者自己留下的文字。</p>',
  declaredAI: true,
  fields: { kind: 'image', gallery: [], caption: '这是作者自己留下的文字。' },
}

for (const row of PLATFORM_ROWS) {
  const { platformKey, fewestImages = 0 } = row
  const rowName = row.kind?.name ?? platformKey
  const { errorPrefix } = PUBLISHING_PLATFORMS[platformKey]
  // WeChat's declaration can't be taken back.
  const isClearedWhole = row.replacesOldDraft === true && platformKey !== 'wechat_mp'

  const onPlatform = test.extend<{ site: PlatformContent; newTask: (wish?: TaskWish) => TestTask }>(
    {
      site: ({ sites }, use) => {
        sites.clutterUp(...CLUTTER_KINDS)
        return use(sites.platforms[platformKey].content)
      },
      newTask: async ({ signedIn, service }, use) => {
        const account = await bindAccount(signedIn, platformKey)
        await use((wish) =>
          addTask(service, account, { images: fewestImages, ...row.kind?.wish, ...wish }),
        )
      },
    },
  )
  const scenario = async (name: Scenario, play: () => Promise<void>) => {
    if (!row.lacks?.[name]) await test.step(name, play)
  }

  onPlatform(
    `${rowName}: an article goes out once and whole, by itself or by hand`,
    async ({ signedIn: client, sites, site, newTask }) => {
      const automatic = newTask({ images: 12, declareAI: true })
      await expectEnd(await Execution.start(client, automatic), { phase: 'done' })
      expectPublished(row, site, automatic, { declaredAI: true })
      await expect.poll(() => site.publishClicks).toBe(1)

      site.left = { ...OLDER_DRAFT, declaredAI: isClearedWhole }
      site.returnsDraft = row.replacesOldDraft ? 'late' : undefined
      const manual = newTask()
      const execution = await Execution.start(client, manual, 'review')
      const window = await execution.permittedWindow()
      expect(site.posts).toHaveLength(1)
      await row.publishByHand(window, client)
      await expectEnd(execution, { phase: 'done' })
      expectPublished(row, site, manual, { declaredAI: false })
      site.returnsDraft = undefined

      for (const { of, wish } of row.variants) {
        await test.step(of.join(', '), async () => {
          sites.platforms[platformKey].showOnly(...of)
          const task = newTask(wish)
          await expectEnd(await Execution.start(client, task), { phase: 'done' })
          expectPublished(row, site, task)
        })
      }
      await expect.poll(() => site.publishClicks).toBe(2 + row.variants.length)
      expect(await client.windows()).toHaveLength(1)
    },
  )

  onPlatform(
    `${rowName}: only what comes after a publish click is an answer to it`,
    async ({ signedIn: client, sites, site, newTask, clock }) => {
      site.tempo = new SiteTempo(rowName)
      sites.clutterUp('notices')
      const untilPublished = async (task: TestTask, place: number) => {
        await expect.poll(() => site.posts[place]?.title, PATIENCE).toBe(task.title)
        await letTimePass(clock, () => task.row.status === 'published')
        expect(site.posts[place]?.url).toBe(task.row.publishedUrl)
      }
      const first = newTask()
      await Execution.start(client, first)
      await untilPublished(first, 0)

      // From now on the page tells of the first post, which has the same title and text.
      await clock.advance(10 * MINUTE)
      const { title } = first
      const second = newTask({ title })
      const execution = await Execution.start(client, second, 'review')
      await row.publishByHand(await execution.permittedWindow(), client)
      await untilPublished(second, 1)

      // Where only the answer names a post, no other can be taken for it.
      if (row.unconfirmed) return
      // So soon that the second post's time fits this task too.
      const third = newTask({ title })
      site.refusesDuplicates = true
      const refused = await Execution.start(client, third)
      await expect.poll(() => site.publishClicks, PATIENCE).toBe(3)
      const end = clock.now() + MINUTE
      await letTimePass(clock, () => clock.now() > end)
      expect(await refused.close()).toMatchObject({ phase: 'uncertain' })
      expect(third.row).toMatchObject({ status: 'uncertain', publishedUrl: '' })
      expect(site.posts).toHaveLength(2)
    },
  )

  onPlatform(
    `${rowName}: nothing goes out of an editor that isn't as it should be`,
    async ({ signedIn: client, sites, site, newTask, clock }) => {
      const expectStopped = async (execution: Execution, task: TestTask, code: string) => {
        await expectEnd(execution, { phase: 'stopped', failure: { code }, canFocus: true })
        expect(task.row.status).toBe('failed')
        await closePlatformWindows(client)
      }

      await scenario('old-draft', async () => {
        site.left = OLDER_DRAFT
        for (const returns of ['late', 'asked'] as const) {
          // Without a question it is cleared.
          if (isClearedWhole && returns === 'late') continue
          site.returnsDraft = returns
          const task = newTask()
          await expectStopped(
            await Execution.start(client, task),
            task,
            `${errorPrefix}_DRAFT_NOT_EMPTY`,
          )
        }
        expect(site.writingRequests).toEqual([])
        site.returnsDraft = undefined
      })

      await scenario('upload-refused', async () => {
        site.refusesUploads = true
        const task = newTask({ images: 1 })
        const execution = await Execution.start(client, task)
        await expect.poll(() => site.writingRequests.join(), PATIENCE).toContain('/image')
        // Some editors tell of no refusal: the image just never comes.
        await letTimePass(clock, () => task.row.status === 'failed')
        await expectStopped(execution, task, row.uploadRefused)
        site.refusesUploads = false
      })

      await scenario('content-changed', async () => {
        site.changesBeforeClick = true
        const execution = await Execution.start(client, newTask())
        if (row.unconfirmed) {
          await expectEnd(execution, { phase: 'uncertain', failure: { code: row.unconfirmed } })
          return closePlatformWindows(client)
        }
        // After its first click has passed, a run no longer reports what the draft lacks.
        if (row.changeNotice) {
          await (await execution.windowAt('result-link')).see({ text: row.changeNotice })
        } else if (row.confirms) {
          await untilStagedGuard(client, {
            allowedStep: row.lastStep ?? 'confirmation',
            matches: false,
          })
        } else {
          await execution.until({ phase: 'executing', stage: 'content-changed' })
        }
        // The service had granted the click, so nobody may claim that nothing went out.
        expect(await execution.close()).toMatchObject({ phase: 'uncertain' })
        await closePlatformWindows(client)
      })

      await scenario('login-ended', async () => {
        sites.platforms[platformKey].endLogins()
        const execution = await Execution.start(client, newTask())
        await execution.until({ stage: 'login', waitingExternal: true })
        expect(await execution.close()).toMatchObject({ phase: 'stopped' })
      })

      expect([site.posts, site.publishClicks]).toEqual([[], 0])
    },
  )

  onPlatform(
    `${rowName}: a post that keeps us waiting is never sent again`,
    async ({ signedIn: client, site, newTask, clock }) => {
      const submit = async () => {
        const task = newTask()
        const execution = await Execution.start(client, task)
        await expect.poll(() => site.posts.at(-1)?.title, PATIENCE).toBe(task.title)
        return { task, execution, post: site.posts.at(-1) as Post }
      }
      const expectFound = async (task: TestTask) => {
        await letTimePass(clock, () => task.row.status === 'published')
        expectPublished(row, site, task)
      }
      const openByHand = async (address: string | undefined) => {
        const window = await client.window({ address: /^https:/u })
        await window.page(`void setTimeout(() => location.assign(${JSON.stringify(address)}))`)
      }

      await scenario('verification', async () => {
        site.verification = 'on-opening'
        const task = newTask()
        const execution = await Execution.start(client, task)
        const window = await execution.windowAt('verification')
        expect(site.writingRequests).toEqual([])
        await window.click({ role: 'button', name: '完成验证' })
        await expectEnd(execution, { phase: 'done' })
        expectPublished(row, site, task)
      })

      await scenario('answer-lost', async () => {
        site.losesPublishAnswer = true
        const { task, execution, post } = await submit()
        if (row.unconfirmed) {
          await expectEnd(execution, { phase: 'uncertain', failure: { code: row.unconfirmed } })
          site.losesPublishAnswer = false
          return closePlatformWindows(client)
        }
        if (!row.findsLostPost) {
          await (await client.window({ address: /^https:/u })).see({ text: '网络异常' })
          expect(await execution.status()).toMatchObject({ phase: 'executing' })
          await openByHand(row.list ?? post.url)
        }
        await expectEnd(execution, { phase: 'done' })
        expectPublished(row, site, task)
        site.losesPublishAnswer = false
      })

      /** A run hands a listed post over to the follow-up; without a list it stays on the post's page. */
      const submitForReview = async () => {
        site.review = 'pending'
        const submitted = await submit()
        const { task, execution, post } = submitted
        if (row.list) {
          await execution.until({ stage: 'pending-review' })
          await letTimePass(clock, () => task.row.status === 'uncertain')
          const failure = { code: `${errorPrefix}_REVIEW_PENDING` }
          await expectEnd(execution, { phase: 'uncertain', failure })
        } else if (row.unconfirmed) {
          await execution.until({ phase: 'executing', stage: 'verifying' })
        } else {
          await (
            await client.window({ address: new RegExp(`${post.id}$`, 'u') })
          ).see({ text: '审核' })
          await execution.until({ phase: 'executing', stage: 'verifying' })
        }
        return submitted
      }

      await scenario('review-passed', async () => {
        const { task, post } = await submitForReview()
        const writes = site.writingRequests.length
        // In the platform's list it is out of view by now.
        const newer = Array.from({ length: 12 }, (_, index) =>
          site.publish(post.accountId, { title: `另一篇 ${index}`, body: '' }),
        )
        post.review = 'passed'
        if (!row.list && !row.unconfirmed) await openByHand(post.url)
        await expectFound(task)
        expect(site.writingRequests).toHaveLength(writes)
        site.posts.splice(-newer.length)
      })

      await scenario('review-rejected', async () => {
        const { task, execution, post } = await submitForReview()
        post.review = 'rejected'
        if (row.list) {
          await letTimePass(clock, async () => /未通过/u.test((await execution.status()).message))
        } else if (row.unconfirmed) {
          await letTimePass(clock, () => task.row.status === 'uncertain')
          const failure = { code: `${errorPrefix}_REVIEW_PENDING` }
          await expectEnd(execution, { phase: 'uncertain', failure })
        } else {
          expect(await execution.close()).toMatchObject({ phase: 'uncertain' })
        }
        await expect.poll(() => task.row).toMatchObject({ status: 'uncertain', publishedUrl: '' })
      })

      await expect.poll(() => site.publishClicks).toBe(site.posts.length)
    },
  )
}
