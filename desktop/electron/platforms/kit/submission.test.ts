import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ExecuteOptions } from '../../publishing/adapter-contract.ts'
import { builtinPageScripts } from '../../publishing/scripts/page-scripts.ts'
import { AdapterRun, type RunShape, type RunStart } from './adapter-run.ts'
import { confirmIntent } from './result-steps.ts'
import type { RunTexts } from './run-texts.ts'
import { Submission, type SubmissionOptions } from './submission.ts'

function runIn(browser: object, options: object): AdapterRun<RunShape> {
  const task = { declareAI: false }
  const pageScripts = builtinPageScripts('csdn')
  return new AdapterRun<RunShape>({
    platformKey: 'csdn',
    options: { task, pageScripts, onStage: () => {}, ...options } as unknown as ExecuteOptions,
    timing: { timeoutMs: 1000, pollMs: 1 },
    texts: {} as RunTexts,
    deadline: { signal: new AbortController().signal, now: () => performance.now() },
    browser,
  } as unknown as RunStart<RunShape>)
}

const READY = { ready: true, step: 'publish' }

/** Takes the next step of an automatic run twice. Each answer of the window is given once. */
async function advanceTwice(given: { takesInput?: boolean[]; clicked?: boolean[]; passed?: true }) {
  const log: string[] = []
  const { takesInput = [], clicked = [] } = given
  const browser = {
    async command(name: string, { allowConfirm }: { allowConfirm?: true }) {
      if (allowConfirm) log.push('open')
      if (name === 'intent') return { nonce: given.passed && run.nonce }
      return name === 'guard' ? { installed: true } : READY
    },
    prepareNativeInput: async () => takesInput.shift() ?? true,
    clickCommand: async () => ({ clicked: log.push('click') > 0 && (clicked.shift() ?? true) }),
  }
  const run = runIn(browser, {
    automatic: true,
    beforeSubmit: async () => void log.push('boundary'),
  })
  const submission = new Submission(run)
  await submission.advance()
  log.push('next look')
  await submission.advance()
  return log
}

test.each([
  ['one click has one permission', {}, ['boundary', 'open', 'click', 'next look']],
  [
    'a window that takes no input yet costs no permission',
    { takesInput: [false] },
    ['next look', 'boundary', 'open', 'click'],
  ],
  [
    'a click is tried again if no press has left the host',
    { clicked: [false] },
    ['boundary', 'open', 'click', 'click', 'next look'],
  ],
  [
    "but not after somebody else's has passed",
    { clicked: [false], passed: true as const },
    ['boundary', 'open', 'click', 'next look'],
  ],
])('%s', async (_behaviour, given, log) => {
  expect(await advanceTwice(given)).toEqual(log)
})

type Doing =
  | 'publishes'
  | 'cancels'
  | 'looks away'
  | 'leaves'
  | 'leaves unanswered'
  | 'clicks on the way out'
  | 'reloads'
  | 'clicks and reloads'
  | 'waits'

/**
 * What the guard says in the end to a person who does these things in an editor with their permission,
 * and how often their clicks have sent the draft.
 */
async function guardAfter(events: readonly Doing[], options?: SubmissionOptions) {
  let posts = 0
  let guard: 'missing' | 'closed' | 'spent' | 'open' = 'closed'
  let nonce: string | undefined
  let withdrawn: string | undefined
  let isOnItsWay = false
  const browser = {
    callUser() {},
    async command(name: string, { allowConfirm = false, isSpent = false } = {}) {
      if (name === 'intent') {
        if (isOnItsWay) return { ready: false, loading: true }
        return guard === 'missing' ? { nonce: '', isUnguarded: true } : { nonce, withdrawn }
      }
      guard = allowConfirm ? 'open' : isSpent ? 'spent' : 'closed'
      return { installed: true }
    },
  }
  const run = runIn(browser, { automatic: false, beforeSubmit: async () => {} })
  const submission = new Submission(run, options)
  const publish = () => {
    if (guard !== 'open' && guard !== 'missing') return
    nonce = run.nonce
    posts += 1
  }
  const poll = async () => {
    await confirmIntent(run)
    await submission.document.follow()
    await submission.proceed('platform-review')
  }
  await poll()
  for (const event of events) {
    if (event === 'waits') vi.advanceTimersByTime(5000)
    if (event === 'publishes' || event === 'clicks and reloads') publish()
    if (event === 'cancels') [nonce, withdrawn, posts] = ['', run.nonce, 0]
    if (/leaves|out|away/u.test(event)) {
      isOnItsWay = event === 'leaves unanswered'
      await submission.document.leave(() => confirmIntent(run))
      isOnItsWay = false
      if (event === 'clicks on the way out') publish()
    }
    if (/leaves|out|reloads/u.test(event)) [guard, nonce] = ['missing', undefined]
    await poll()
  }
  return posts > 0 ? `${guard} after ${posts}` : guard
}

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }))
afterEach(() => void vi.useRealTimers())

test.each([
  ['leave the editor and come back', ['leaves', 'leaves'], 'open'],
  ['click 发布 while the page is being left', ['clicks on the way out'], 'open'],
  ['are kept in the editor', ['looks away', 'waits'], 'open'],
  [
    'are kept there, publish and load it',
    ['looks away', 'waits', 'clicks and reloads'],
    'spent after 1',
  ],
  ['leave it before the guard could tell', ['leaves unanswered', 'leaves'], 'spent'],
  ['load it anew, unseen', ['reloads'], 'spent'],
  ['load it anew, leave it and come back', ['reloads', 'leaves', 'leaves'], 'spent'],
  ['publish and come back', ['publishes', 'leaves', 'leaves'], 'spent after 1'],
  ['cancel their publication, leave and come back', ['publishes', 'cancels', 'leaves'], 'open'],
  ['publish and load it anew', ['publishes', 'reloads'], 'spent after 1'],
] as const)('the editor of people who %s', async (_what, events, guard) => {
  expect(await guardAfter(events)).toBe(guard)
})

test('where a draft only updates its post, an editor that was loaded anew is open again', async () => {
  expect(await guardAfter(['reloads'], { updatesPost: true })).toBe('open')
})
