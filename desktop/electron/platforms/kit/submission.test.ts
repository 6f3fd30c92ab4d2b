import { expect, test } from 'vitest'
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

/** What the guard says in the end to a person who does these things in an editor with their permission. */
async function guardAfter(
  events: readonly ('publishes' | 'cancels' | 'leaves' | 'leaves unanswered' | 'reloads')[],
  options?: SubmissionOptions,
) {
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
  const poll = async () => {
    await confirmIntent(run)
    await submission.document.follow()
    await submission.proceed('platform-review')
  }
  await poll()
  for (const event of events) {
    if (event === 'publishes') nonce = run.nonce
    if (event === 'cancels') [nonce, withdrawn] = ['', run.nonce]
    if (event.startsWith('leaves')) {
      isOnItsWay = event === 'leaves unanswered'
      submission.document.noteDeparture({ isSubmitted: await confirmIntent(run) })
      isOnItsWay = false
    }
    if (event.startsWith('leaves') || event === 'reloads') [guard, nonce] = ['missing', undefined]
    await poll()
  }
  return guard
}

test.each([
  ['leave the editor and come back', ['leaves', 'leaves'], 'open'],
  ['leave it before the guard could tell', ['leaves unanswered', 'leaves'], 'spent'],
  ['load it anew, unseen', ['reloads'], 'spent'],
  ['load it anew, leave it and come back', ['reloads', 'leaves', 'leaves'], 'spent'],
  ['publish and come back', ['publishes', 'leaves', 'leaves'], 'spent'],
  ['cancel their publication, leave and come back', ['publishes', 'cancels', 'leaves'], 'open'],
  ['publish and load it anew', ['publishes', 'reloads'], 'spent'],
] as const)('the editor of people who %s', async (_what, events, guard) => {
  expect(await guardAfter(events)).toBe(guard)
})

test('where a draft only updates its post, an editor that was loaded anew is open again', async () => {
  expect(await guardAfter(['reloads'], { updatesPost: true })).toBe('open')
})
