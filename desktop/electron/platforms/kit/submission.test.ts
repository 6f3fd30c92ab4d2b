import { expect, test } from 'vitest'
import type { ExecuteOptions } from '../../publishing/adapter-contract.ts'
import { builtinPageScripts } from '../../publishing/scripts/page-scripts.ts'
import { AdapterRun, type RunShape, type RunStart } from './adapter-run.ts'
import type { RunTexts } from './run-texts.ts'
import { Submission } from './submission.ts'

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
  const options = {
    automatic: true,
    task: { declareAI: false },
    pageScripts: builtinPageScripts('csdn'),
    beforeSubmit: async () => void log.push('boundary'),
  }
  const run = new AdapterRun<RunShape>({
    platformKey: 'csdn',
    options: options as unknown as ExecuteOptions,
    timing: { timeoutMs: 1000, pollMs: 1 },
    texts: {} as RunTexts,
    deadline: { signal: new AbortController().signal, now: () => performance.now() },
    browser,
  } as unknown as RunStart<RunShape>)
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
