import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ResultState } from '../../publishing/window/window-contract.ts'
import type { AnyRun } from './adapter-run.ts'
import { confirmIntent, readPublicPage } from './result-steps.ts'

const POST = 'https://blog.example/1'
const LIST = 'https://blog.example/list'
const HOUR_S = 60 * 60

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }))
afterEach(() => void vi.useRealTimers())

type Page = 'loading' | 'article' | ResultState['state']

/** A run whose window has opened its post, which is polled once a second for as long as it is shown. */
function openPost(pageAt: (second: number) => Page) {
  let second = 0
  const steps: string[] = []
  const note = (step: string) => steps.push(`${second} ${step}`)
  const commands: Record<string, () => object> = {
    public: () =>
      pageAt(second) === 'loading'
        ? { ready: false, loading: true }
        : { matches: pageAt(second) === 'article', url: POST },
    intent: () => ({ nonce: 'n' }),
  }
  const page = {
    command: async (name: string) => commands[name]?.(),
    readResultState: async () => {
      const state = pageAt(second)
      return state === 'loading' ? undefined : { state }
    },
    load: async (address: string) => note(address),
  }
  const run = {
    nonce: 'n',
    options: { automatic: true },
    othersArticles: new Set(),
    resultUrl: POST,
    page,
    stage() {},
    receipt: (url: string) => ({ url }),
  } as unknown as AnyRun
  const poll = async (seconds: number) => {
    for (const end = second + seconds; second < end && run.resultUrl; second++) {
      if (await readPublicPage(run, POST, '', LIST)) return note('receipt')
      vi.advanceTimersByTime(1000)
    }
    return undefined
  }
  return { run, steps, poll }
}

test.each<[string, (second: number) => Page, string[]]>([
  ['under review is left for the list', () => 'normal', [`30 ${LIST}`]],
  ['that is slow is waited for', (second) => (second < 29 ? 'normal' : 'article'), ['29 receipt']],
  [
    'that loads for long has its time after that',
    (second) => (second < 50 ? 'loading' : second < 75 ? 'normal' : 'article'),
    ['75 receipt'],
  ],
  [
    'behind a challenge is left to a person first',
    (second) => (second < 40 ? 'verification' : 'normal'),
    [`61 ${LIST}`],
  ],
])('a post %s', async (_behaviour, pageAt, wanted) => {
  const { steps, poll } = openPost(pageAt)
  await poll(HOUR_S)
  expect(steps).toEqual(wanted)
})

test('whoever opens their post again during its review has it for as long', async () => {
  const { run, steps, poll } = openPost(() => 'normal')
  await poll(HOUR_S)
  await confirmIntent(run)
  run.resultUrl = POST
  await poll(HOUR_S)
  expect(steps).toEqual([`30 ${LIST}`, `61 ${LIST}`])
})
