/*
 * Checks which plans a pack may ask for, which plan a task ends up with, and what a stop does to a
 * run. Cases start from a platform's built-in plan and alter one part of it, so that a refusal can
 * only come from that part. Invalid plans are recognised by their error code, not by their words.
 */
import { expect, test } from 'vitest'
import type { PlatformKey } from '#bridge/platforms.ts'
import {
  BUILTIN_PUBLISHING_WORKFLOWS,
  runPublishingWorkflow,
  taskPublishingWorkflow,
  validatePublishingWorkflow,
} from './publishing-workflow.ts'

const INVALID = expect.objectContaining({ code: 'PUBLISHING_WORKFLOW_INVALID' })

/**
 * Waits are merged into the built-in ones, so a case names just the one it changes. Any other
 * member, such as `steps`, replaces the built-in one whole.
 */
function plan(key: PlatformKey, { waits, ...rest }: Record<string, unknown> = {}) {
  const builtin = BUILTIN_PUBLISHING_WORKFLOWS[key]
  return { ...builtin, waits: { ...builtin.waits, ...(waits as object) }, ...rest }
}

// Toutiao lists dependencies, and by these its declaration need only follow the draft. The two
// waits lie exactly on their bounds.
test.each([
  [
    'an early declaration',
    'toutiao',
    { steps: ['write-draft', 'declare-ai', 'upload-images', 'set-cover'] },
  ],
  ['the shortest wait', 'zhihu', { waits: { fill: 1000 } }],
  ['the longer upload of one platform', 'xiaohongshu', { waits: { imageUpload: 180_000 } }],
] as const)('a pack may ask for %s', (_what, key, change) => {
  expect(validatePublishingWorkflow(key, plan(key, change))).toEqual(plan(key, change))
})

// Zhihu lists no dependencies, so swapping two steps is enough for a refusal. The doubled step
// keeps the count at four, and the absent `write-draft` gives it away.
test.each([
  [
    'a cover before its images',
    'toutiao',
    { steps: ['write-draft', 'set-cover', 'upload-images', 'declare-ai'] },
  ],
  [
    'a step twice',
    'toutiao',
    { steps: ['upload-images', 'upload-images', 'set-cover', 'declare-ai'] },
  ],
  [
    'another order',
    'zhihu',
    { steps: ['write-draft', 'save-draft', 'upload-images', 'declare-ai'] },
  ],
  ['too short a wait', 'zhihu', { waits: { fill: 999 } }],
  ['too long a wait', 'zhihu', { waits: { imageUpload: 120_001 } }],
  ['a wait as text', 'zhihu', { waits: { fill: '60000' } }],
  ['a wait of another platform', 'zhihu', { waits: { layout: 5000 } }],
  ['anything more', 'zhihu', { click: true }],
] as const)('a pack may not ask for %s', (_what, key, change) => {
  expect(() => validatePublishingWorkflow(key, plan(key, change))).toThrow(INVALID)
})

test('a pack from before plans has none, and no task runs it', () => {
  // Zhihu's plans begin with contract 3, so under 2 a missing plan is right and a present one is
  // wrong.
  expect(validatePublishingWorkflow('zhihu', undefined, 2)).toBeUndefined()
  expect(() => validatePublishingWorkflow('zhihu', plan('zhihu'), 2)).toThrow(INVALID)
  expect(() => taskPublishingWorkflow('zhihu', { source: 'pack', platformKey: 'zhihu' })).toThrow(
    INVALID,
  )
})

test('a task takes its plan from a pack only', () => {
  const scripts = { platformKey: 'zhihu', workflow: plan('zhihu', { waits: { fill: 1000 } }) }
  expect(taskPublishingWorkflow('zhihu', { ...scripts, source: 'pack' }).waits.fill).toBe(1000)
  // The same plan is passed in again, but with this source it is ignored.
  expect(taskPublishingWorkflow('zhihu', { ...scripts, source: 'builtin' }).waits.fill).toBe(15_000)
  const foreign = { ...scripts, source: 'pack', platformKey: 'csdn' }
  expect(() => taskPublishingWorkflow('zhihu', foreign)).toThrow(INVALID)
})

test('a stop lets the running step end and begins no other', async () => {
  const stop = new AbortController()
  const done: string[] = []
  const handlers = {
    'upload-images': () => done.push('images'),
    'write-draft': async () => {
      // The stop comes in the middle of this step. The signal is looked at only between steps, so
      // the draft is still finished and the declaration never begins.
      stop.abort(new Error('stopped'))
      await Promise.resolve()
      done.push('draft')
    },
    'declare-ai': () => done.push('declaration'),
  }
  const run = runPublishingWorkflow('ctrip', taskPublishingWorkflow('ctrip'), handlers, stop.signal)
  await expect(run).rejects.toThrow('stopped')
  expect(done).toEqual(['images', 'draft'])
})
