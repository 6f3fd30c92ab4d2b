/** What has become of a task: in the client, at the service and on the platform. */
import { expect } from '@playwright/test'
import type { PublishingTaskSnapshot } from '../../bridge/publishing-snapshot.ts'
import type { PlatformContent } from '../../sites/kit/platform-content.ts'
import { SECOND, type TestClock } from '../client/clock.ts'
import type { Execution, TestTask } from '../client/publishing.ts'
import type { PlatformRow } from './platform-rows.ts'

export const PATIENCE = { timeout: 150_000 }

export async function expectEnd(
  execution: Execution,
  wanted: Partial<Record<keyof PublishingTaskSnapshot, unknown>>,
): Promise<void> {
  const ended = await execution.ended()
  // The adapter has ended before the service has heard of its receipt.
  const snapshot = ended.phase === 'receipt' ? await execution.until({ phase: 'done' }) : ended
  expect(snapshot, JSON.stringify(snapshot)).toMatchObject(wanted)
}

/** As for a user who does nothing. The steps are shorter than any limit that a step of a run has. */
export async function letTimePass(
  clock: TestClock,
  isOver: () => boolean | Promise<boolean>,
  { timeout, pauseMs = 500 }: { timeout: number; pauseMs?: number } = PATIENCE,
) {
  const step = async () => {
    if (await isOver()) return true
    await clock.advance(4 * SECOND)
    return false
  }
  await expect.poll(step, { timeout, intervals: [pauseMs] }).toBe(true)
}

export function expectPublished(
  row: PlatformRow,
  site: PlatformContent,
  task: TestTask,
  more: object = {},
): void {
  const posts = site.published().filter(({ title }) => title === task.title)
  const { fields = {} } = row
  expect(posts).toMatchObject([
    { images: task.images, url: task.row.publishedUrl, fields, ...more },
  ])
  expect(task.row.status).toBe('published')
  const { blocks = [], formats = [] } = posts[0] ?? {}
  if (row.gallery) {
    const texts = blocks.flatMap((block) => (block.kind === 'image' ? [] : block.text.split('\n')))
    const withoutBullet = (text: string) => text.replace(row.bullet ?? '', '')
    expect(texts.map(withoutBullet)).toEqual(
      task.reading.filter((item) => !task.images.includes(item)),
    )
    return
  }
  // Some editors keep the paragraphs of a quote as lines of one.
  const lines = blocks.flatMap((block) =>
    block.kind === 'image' ? block.image : block.text.split('\n'),
  )
  expect(lines).toEqual(task.reading)
  if (row.unformatted) return
  expect(blocks.slice(0, 4).map(({ kind }) => kind)).toEqual([
    'heading',
    'paragraph',
    'list',
    'list',
  ])
  expect(formats).toEqual([
    { kind: 'bold', text: '反渗透' },
    { kind: 'link', text: '选购指南', href: task.link },
  ])
}
