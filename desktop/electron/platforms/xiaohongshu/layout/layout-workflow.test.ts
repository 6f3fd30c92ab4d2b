/*
 * Runs the layout workflow and the preview warm-up against a scripted window instead of a browser.
 * `platform` answers each command from a queue, or with a usual reply where the script has none,
 * and records commands, clicks, rows and evidence. Its clock follows the commands sent, so the
 * time limits are reached without real waiting. The tests bend single replies or clicks and
 * compare the result with what was recorded.
 */
import { expect, test } from 'vitest'
import type { StepRow } from '../shared/step-row.ts'
import type { StepWindow } from '../shared/steps.ts'
import { COVER_SETTINGS } from './layout-contract.ts'
import { prepareXiaohongshuLongformLayout } from './layout-workflow.ts'
import { KEYS, layoutReadback, PREPARED, SOURCE_READBACK } from './proof/testing.ts'
import { createXiaohongshuSourcePreviewPreloader } from './source-preview-workflow.ts'

const BLOCKING = { installed: true, bindingMatches: true, allowPublish: false }
const COUNTS = { loadedCount: 2, pendingCount: 0, failedCount: 0, expectedCount: 2 }
const LOADED = { ready: true, allowPublish: false, complete: true, ...COUNTS }
const LOADING = { ...LOADED, complete: false, loadedCount: 1, pendingCount: 1 }
const NOT_YET = { ready: false, reason: 'layout-missing' }
const FIRST = layoutReadback()
/**
 * Holds the same text and images in the same order as FIRST, with other breaks between the cards.
 * It passes the check against the source, but isn't equal to FIRST.
 */
const MOVED = layoutReadback([
  ['甲', 0, '乙'],
  [1, '丙'],
])
/**
 * The six clicks of a full run in their order. The refusal table below gives only a number, which
 * cuts this list: 4 means start, cover tab, no cover and author off.
 */
const ALL_CLICKS = ['layout-start', ...COVER_SETTINGS.map(({ action }) => action)]

/** By command, the answers in their order; the last one stays. Every command takes a second. */
function platform(script: Record<string, object[]> = {}, { missed = '', leavesAt = '' } = {}) {
  // The script is cloned because the queues are shifted while they are read; the caller's arrays
  // must stay whole.
  const answers: Record<string, object[]> = {
    'source-check': [SOURCE_READBACK],
    'source-previews-begin': [LOADING],
    'source-previews-state': [LOADED],
    'final-form-guard-install': [BLOCKING],
    'final-form-guard-status': [BLOCKING],
    'layout-read': [FIRST],
    ...structuredClone(script),
  }
  const seen = { sent: [] as string[], clicks: [] as string[], rows: [] as StepRow[] }
  const handed: unknown[] = []
  // Serves for targets, states and confirmations alike. A cover flag turns true once its action
  // has been clicked, so the settings fall into place as the workflow goes.
  const usualAnswer = (name: string) => {
    const action = name.replace('-target', '')
    const flags = COVER_SETTINGS.map((setting) => [
      setting.flag,
      seen.clicks.includes(setting.action),
    ])
    return {
      ready: true,
      phase: 'layout',
      hitTest: true,
      action,
      step: action,
      ...Object.fromEntries(flags),
    }
  }
  const browser: StepWindow = {
    // The address changes as soon as the named command has been sent, so the reply to that very
    // command already comes from another page.
    url: () => (seen.sent.includes(leavesAt) ? 'elsewhere' : 'editor'),
    async command(name) {
      seen.sent.push(name)
      const queue = answers[name] ?? []
      // With [FIRST, MOVED, MOVED] the first two replies are taken off the queue and the third is
      // repeated from then on. A command without a queue gets the usual answer.
      return (queue.length > 1 ? queue.shift() : queue[0]) ?? usualAnswer(name)
    },
    async clickCommand(name) {
      // The click is recorded before it can miss, so a missed click still counts in the expected
      // numbers.
      const action = name.replace('-target', '')
      seen.clicks.push(action)
      if (action === missed) return { clicked: false, reason: 'target-unavailable' }
      return { clicked: true, action, step: action }
    },
  }
  // One preloader serves both `layOut` and direct calls of `preload`, as the warm-up is kept per
  // window.
  const preload = createXiaohongshuSourcePreviewPreloader(browser, { pollMs: 1 })
  const layOut = () =>
    prepareXiaohongshuLongformLayout(browser, {
      prepared: PREPARED,
      spec: { ...PREPARED, imageKeys: KEYS },
      // Only entries in `sent` move the clock, not clicks or pauses. A round of reading the cards
      // sends two commands, so cards that never show use up the 20 s limit in about ten rounds.
      now: () => seen.sent.length * 1000,
      pollMs: 1,
      preloadSourcePreviews: preload,
      onDiagnostic: (row) => seen.rows.push(row),
      onVerifiedLayout: (evidence) => handed.push(evidence),
    })
  const timesSent = (name: string) => seen.sent.filter((sent) => sent === name).length
  // The spread copies references, so arrays that a test takes out before calling `layOut` still
  // fill up during the run.
  return { ...seen, handed, preload, layOut, timesSent }
}

test('each control is clicked once, and the rows tell nothing of the note', async () => {
  const { layOut, clicks, handed, rows } = platform()
  expect(await layOut()).toEqual({ ready: true, cardCount: 3, imageCount: 2, textLength: 3 })
  expect(clicks).toEqual(ALL_CLICKS)
  expect(handed).toHaveLength(1)
  expect(rows).toContainEqual({
    command: 'layout-read',
    ready: true,
    complete: true,
    cardCount: 3,
    observedImageCount: 2,
  })
  // Neither an address nor a character of the note may reach the diagnostic rows.
  expect(JSON.stringify(rows)).not.toMatch(/https|甲|春/u)
})

// The last column is the number of reads. MOVED differs from the FIRST before it and becomes the
// new reference, so the third read settles it. A failed read forgets the reference, so two more
// equal reads must follow it: four in all.
test.each([
  ['two equal reads', [FIRST, FIRST], 2],
  ['a paragraph that moves to another card', [FIRST, MOVED, MOVED], 3],
  ['a read that fails in between', [FIRST, NOT_YET, FIRST, FIRST], 4],
])('the layout stands once two reads in a row agree: %s', async (_name, reads, count) => {
  const { layOut, timesSent } = platform({ 'layout-read': reads })
  expect((await layOut()).ready).toBe(true)
  expect(timesSent('layout-read')).toBe(count)
})

const ALL_SET = {
  ready: true,
  phase: 'layout',
  ...Object.fromEntries(COVER_SETTINGS.map(({ flag }) => [flag, true])),
}
/**
 * The first state shows the author as on and the target then answers already-set. Clicking now
 * would turn the switch on again, so the workflow only waits for the next state.
 */
const AUTHOR_ON = { ...ALL_SET, authorOff: false }

test('a switch that has gone off by itself is not clicked', async () => {
  const { layOut, clicks } = platform({
    'layout-controls-state': [AUTHOR_ON, ALL_SET],
    'layout-author-off-target': [{ ready: false, reason: 'already-set' }],
  })
  expect([(await layOut()).ready, clicks]).toEqual([true, ['layout-start']])
})

const changedSource = { ...SOURCE_READBACK, sourceMatches: false }
const failedPreview = { ...LOADING, pendingCount: 0, failedCount: 1 }
const openGuard = { ...BLOCKING, allowPublish: true }

// Each row gives the arguments of `platform`, the reason expected and how many clicks come before
// the stop. The source is checked three times: at first, after the editor has settled and after
// the warm-up, so a change in the third reply is still caught before any click. In the row where a
// switch comes on again, ALL_SET satisfies the settings without a cover click and AUTHOR_ON then
// meets the check beside the first read, which leaves one click.
test.each<[string, Parameters<typeof platform>, string, number]>([
  ['a draft that differs', [{ 'source-check': [changedSource] }], 'source-unconfirmed', 0],
  [
    'a draft that changes during the warm-up',
    [{ 'source-check': [SOURCE_READBACK, SOURCE_READBACK, changedSource] }],
    'source-changed',
    0,
  ],
  [
    'an image that fails to load',
    [{ 'source-previews-state': [failedPreview] }],
    'source-previews-unconfirmed',
    0,
  ],
  [
    'an image that never loads',
    [{ 'source-previews-state': [LOADING] }],
    'source-previews-unconfirmed',
    0,
  ],
  [
    'a guard that is open from the start',
    [{ 'final-form-guard-install': [openGuard] }],
    'final-guard-unconfirmed',
    0,
  ],
  ['a start click that misses', [{}, { missed: 'layout-start' }], 'layout-start-unconfirmed', 1],
  [
    'a layout that breaks',
    [{ 'layout-controls-state': [{ ready: false, reason: 'layout-ambiguous' }] }],
    'layout-controls-unconfirmed',
    1,
  ],
  [
    'a switch click that misses',
    [{}, { missed: 'layout-author-off' }],
    'layout-gesture-unconfirmed',
    4,
  ],
  [
    'a switch that comes on again while the cards are read',
    [{ 'layout-controls-state': [ALL_SET, AUTHOR_ON] }],
    'layout-controls-unconfirmed',
    1,
  ],
  [
    'a wrong read, though right ones follow',
    [{ 'layout-read': [layoutReadback([['甲', 0, '乙丙']]), FIRST] }],
    'layout-content-mismatch',
    6,
  ],
  ['cards that never show', [{ 'layout-read': [NOT_YET] }], 'layout-readback-timeout', 6],
  [
    'a guard that opens meanwhile',
    [{ 'final-form-guard-status': [openGuard] }],
    'final-guard-unconfirmed',
    6,
  ],
  ['another address', [{}, { leavesAt: 'layout-read' }], 'document-changed', 6],
])('%s ends the layout without evidence', async (_name, trouble, reason, clickCount) => {
  const { layOut, clicks, handed } = platform(...trouble)
  expect(await layOut()).toEqual({ ready: false, reason })
  // No evidence may be handed over on a refusal, not even when all six clicks were made and the
  // cards had matched.
  expect({ clicks, handed }).toEqual({ clicks: ALL_CLICKS.slice(0, clickCount), handed: [] })
})

// The reply to the begin command doesn't count as one of the two. The states run complete,
// loading, complete, complete, so the fourth ends the wait.
test('the warm-up needs two complete states in a row, and a window has only one', async () => {
  const { preload, timesSent } = platform({
    'source-previews-begin': [LOADED],
    'source-previews-state': [LOADED, LOADING, LOADED],
  })
  const request = { bindingId: 'a', title: '题', text: '文', imageKeys: KEYS }
  const done = { ready: true, loadedCount: 2, allowPublish: false }
  // The second request names no images but gets the first result with its two loaded previews, and
  // sends no further command.
  expect([await preload(request), await preload({ ...request, imageKeys: [] })]).toEqual([
    done,
    done,
  ])
  expect([timesSent('source-previews-begin'), timesSent('source-previews-state')]).toEqual([1, 4])
})
