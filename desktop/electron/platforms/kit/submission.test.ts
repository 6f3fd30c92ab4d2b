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
    deadline: { signal: new AbortController().signal, now: () => Date.now() },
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
    async clickCommand() {
      log.push('click')
      const isClicked = clicked.shift() ?? true
      // The page was busy.
      if (!isClicked) vi.advanceTimersByTime(8000)
      return { clicked: isClicked }
    },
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
  | 'clicks'
  | 'cancels'
  | 'waits'
  /** The window asks the run before the page goes. */
  | 'leaves'
  /** They click right after the run's last look at the page. */
  | 'leaves and clicks at the last moment'
  /** From then on the page answers nothing but the first question. */
  | 'leaves in a hurry'
  /** The page answers nothing at first. */
  | 'leaves at a bad moment'
  /** They publish first, and the run has only just looked. */
  | 'clicks and leaves in a hurry'
  /** The editor is loaded anew, with the draft in it. */
  | 'returns'
  /** It is there once the run has begun to look. */
  | 'returns meanwhile'

/**
 * What the guard says in the end to a person who does these things in an editor with their permission,
 * and how often their clicks have sent the draft. The run looks after each group.
 */
async function guardAfter(doings: readonly (readonly Doing[])[], options?: SubmissionOptions) {
  let posts = 0
  let guard: 'missing' | 'closed' | 'spent' | 'open' = 'closed'
  let nonce: string | undefined
  let withdrawn: string | undefined
  let afterLook = () => {}
  const unanswered = new Set<string>()
  const browser = {
    callUser() {},
    async command(name: string, { allowConfirm = false, isSpent = false } = {}) {
      if (unanswered.has(name)) {
        afterLook()
        return { ready: false, loading: true }
      }
      if (name === 'intent') {
        return guard === 'missing' ? { nonce: '', isUnguarded: true } : { nonce, withdrawn }
      }
      guard = allowConfirm ? 'open' : isSpent ? 'spent' : 'closed'
      return { installed: true }
    },
  }
  const run = runIn(browser, { automatic: false, beforeSubmit: async () => {} })
  const submission = new Submission(run, options)
  const { document } = submission
  const leave = () => document.leave(() => confirmIntent(run))
  const does: Record<Doing, () => unknown> = {
    clicks() {
      if (guard !== 'open' && guard !== 'missing') return
      nonce = run.nonce
      posts += 1
    },
    cancels: () => ([nonce, withdrawn, posts] = ['', run.nonce, 0]),
    waits: () => vi.advanceTimersByTime(5000),
    leaves: leave,
    async 'leaves and clicks at the last moment'() {
      await document.leave(async () => {
        const isSubmitted = await confirmIntent(run)
        does.clicks()
        return isSubmitted
      })
    },
    async 'leaves in a hurry'() {
      unanswered.add('intent')
      await leave()
      unanswered.add('guard')
    },
    async 'leaves at a bad moment'() {
      unanswered.add('guard')
      await leave()
      unanswered.clear()
    },
    async 'clicks and leaves in a hurry'() {
      await confirmIntent(run)
      does.clicks()
      unanswered.add('intent')
      await document.leave(async () => {
        await document.follow()
        return confirmIntent(run)
      })
      unanswered.add('guard')
    },
    returns() {
      unanswered.clear()
      ;[guard, nonce] = ['missing', undefined]
    },
    'returns meanwhile'() {
      afterLook = does.returns
    },
  }
  const poll = async () => {
    await confirmIntent(run)
    await document.follow()
    await submission.proceed('platform-review')
  }
  await poll()
  for (const group of doings) {
    for (const doing of group) await does[doing]()
    await poll()
  }
  return posts > 0 ? `${guard} after ${posts}` : guard
}

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }))
afterEach(() => void vi.useRealTimers())

test.each<[string, Doing[][], string]>([
  [
    'leave the editor and come back',
    [
      ['leaves', 'returns'],
      ['leaves', 'returns'],
    ],
    'open',
  ],
  ['click 发布 while the page is being left', [['leaves', 'clicks', 'returns']], 'open'],
  [
    'do so right after the last look',
    [['leaves and clicks at the last moment', 'returns']],
    'open',
  ],
  ['do so when it takes its time', [['leaves'], ['clicks', 'returns']], 'open'],
  ['are kept in the editor', [['leaves'], ['waits']], 'open'],
  ['publish and are kept there', [['clicks', 'leaves'], ['waits'], []], 'closed after 1'],
  ['then cancel', [['clicks', 'leaves'], ['waits'], ['cancels']], 'open'],
  [
    'are kept there, publish and load it',
    [['leaves'], ['waits'], ['clicks', 'returns']],
    'spent after 1',
  ],
  [
    'leave it before the guard could tell',
    [
      ['leaves in a hurry', 'returns'],
      ['leaves', 'returns'],
    ],
    'spent',
  ],
  [
    'publish, leave it before the guard could tell, and wait for it',
    [['clicks', 'leaves in a hurry'], ['waits'], ['returns']],
    'spent after 1',
  ],
  [
    'publish, and come back between two looks',
    [['clicks', 'leaves in a hurry'], ['waits', 'returns meanwhile'], []],
    'spent after 1',
  ],
  [
    'publish between two looks, leave it, and wait for it',
    [['clicks and leaves in a hurry'], ['waits'], ['returns']],
    'spent after 1',
  ],
  [
    'click 发布 on a way out that the guard has missed',
    [['leaves at a bad moment', 'clicks', 'returns']],
    'spent after 1',
  ],
  ['load it anew, unseen', [['waits'], ['returns']], 'spent'],
  [
    'load it anew, leave it and come back',
    [['returns'], ['leaves', 'returns'], ['leaves', 'returns']],
    'spent',
  ],
  [
    'publish and come back',
    [['clicks'], ['leaves', 'returns'], ['leaves', 'returns']],
    'spent after 1',
  ],
  [
    'cancel their publication, leave and come back',
    [['clicks'], ['cancels'], ['leaves', 'returns']],
    'open',
  ],
  ['publish and load it anew', [['clicks'], ['returns']], 'spent after 1'],
  ['publish and load it at once', [['clicks', 'returns']], 'spent after 1'],
])('the editor of people who %s', async (_what, doings, guard) => {
  expect(await guardAfter(doings)).toBe(guard)
})

test('where a draft only updates its post, an editor that was loaded anew is open again', async () => {
  expect(await guardAfter([['returns']], { updatesPost: true })).toBe('open')
})
