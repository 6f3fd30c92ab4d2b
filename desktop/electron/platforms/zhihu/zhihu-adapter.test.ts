import { expect, onTestFinished, test, vi } from 'vitest'
import { onlyLooks, traitsOf } from '../../publishing/window/command-traits.ts'
import { scriptedRun } from '../kit/testing.ts'
import { ZHIHU_TRAITS } from './zhihu-commands.ts'
import { ZhihuPublishingAdapter } from './zhihu-adapter.ts'

const ARTICLE = 'https://zhuanlan.zhihu.com/p/7'
const CONTENT_HASH = 'a'.repeat(64)

/** A run in which a person publishes, right after the page was asked for the third time. */
function manualRun(given: { saveCandidate?: () => Promise<void>; shownUrl?: string } = {}) {
  let address = `${ARTICLE}/edit`
  let looks = 0
  let nonce: unknown
  const { log, request, options } = scriptedRun(
    'zhihu',
    {
      inspect: { ready: true, empty: true, draftId: '7' },
      fill: { filled: true },
      check: { ready: true, matches: true, titleMatches: true, markers: [] },
      ai: { available: true, verified: true },
      public: { matches: true, url: given.shownUrl ?? ARTICLE },
      intent(input) {
        const answer = { nonce }
        looks += 1
        if (looks === 3) [address, nonce] = [ARTICLE, input.nonce]
        return answer
      },
    },
    { url: () => address, reloadDraft: async () => {} },
  )
  const stop = new AbortController()
  const onReceiptCandidate = vi.fn(given.saveCandidate ?? (async () => {}))
  const adapter = new ZhihuPublishingAdapter({
    ...options,
    saveWaitMs: 0,
    probePublic: async () => null,
  })
  const execute = () =>
    adapter.execute({
      ...request,
      task: { ...request.task, declareAI: true },
      article: { ...request.article, contentHash: CONTENT_HASH },
      automatic: false,
      signal: stop.signal,
      onReceiptCandidate,
    })
  return { log, stop, execute, onReceiptCandidate, openWindow: options.openWindow }
}

test('a click between two looks at the page is still known as this run’s', async () => {
  const { log, execute, onReceiptCandidate } = manualRun()
  expect(await execute()).toEqual({ url: ARTICLE, contentHash: CONTENT_HASH })
  expect(log).toEqual(['boundary', 'open', 'dispose'])
  expect(onReceiptCandidate.mock.calls).toEqual([[expect.objectContaining({ url: ARTICLE })]])
})

test('waiting for the person only reads, so it takes neither input slot nor active time', async () => {
  const { log, execute, openWindow } = manualRun()
  const browser: { command: (name: string, input?: object) => unknown } = await openWindow()
  const { command } = browser
  const writes: string[] = []
  browser.command = (name, input) => {
    if (log.includes('open') && !onlyLooks(traitsOf(ZHIHU_TRAITS, name), input)) writes.push(name)
    return command(name, input)
  }
  await execute()
  expect(writes).toEqual([])
})

test.each([true, false])(
  'a login is kept as a new one only after a sign-in (%j)',
  async (isNew) => {
    const pages = [...(isNew ? [{ ready: false, login: true }] : []), { ready: true, empty: true }]
    const { request, options } = scriptedRun(
      'zhihu',
      { inspect: () => pages.shift() ?? {} },
      { verifiedSessionCookies: async () => [{}], loginOwner: async () => ({}) },
    )
    const onSessionCookies = vi.fn(() => Promise.reject(new Error('enough')))
    const execution = new ZhihuPublishingAdapter(options).execute({ ...request, onSessionCookies })
    await expect(execution).rejects.toThrow('enough')
    expect(onSessionCookies).toHaveBeenCalledExactlyOnceWith([{}], { hasSignedIn: isNew })
  },
)

test('no receipt is given without its candidate on disk', async () => {
  const { execute } = manualRun({ saveCandidate: () => Promise.reject(new Error('disk full')) })
  await expect(execute()).rejects.toThrow('disk full')
})

test('the same text under another article’s address is no receipt', async () => {
  const { execute, stop, onReceiptCandidate } = manualRun({ shownUrl: `${ARTICLE}8` })
  const ending = execute().catch((error: unknown) => error)
  await vi.waitFor(() => expect(onReceiptCandidate).toHaveBeenCalled())
  stop.abort()
  expect(await ending).toMatchObject({ code: 'EXECUTION_STOPPED' })
})

test.each([
  ['by itself, it is left to the follow-up', { automatic: true }, 0, 1],
  ['by hand, it stays', { automatic: false }, 0, 10],
  ['past a challenge, it stays', { automatic: true }, 10, 10],
  ['once that is solved, it has its time anew', { automatic: true }, 2.5, 3],
])('of a run whose article is under review: %s', async (_how, given, solvedAfter, endsAfter) => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const startedAt = Date.now()
  const minutes = () => (Date.now() - startedAt) / 60_000
  let address = `${ARTICLE}/edit`
  const { request, options } = scriptedRun(
    'zhihu',
    {
      inspect: { ready: true, empty: true, draftId: '7' },
      fill: { filled: true },
      check: { ready: true, matches: true, titleMatches: true, markers: [] },
      'submit-target': { ready: true, step: 'publish' },
      guard({ allowConfirm }) {
        if (allowConfirm) address = ARTICLE
        return { installed: true }
      },
      intent: ({ nonce }) => (address === ARTICLE ? { nonce } : {}),
      public: { matches: false },
    },
    {
      url: () => address,
      reloadDraft: async () => {},
      clickCommand: async () => ({ clicked: true }),
      async readResultState() {
        return { state: minutes() < solvedAfter ? 'verification' : 'normal' }
      },
    },
  )
  const adapter = new ZhihuPublishingAdapter({
    ...options,
    timeoutMs: 24 * 60 * 60_000,
    saveWaitMs: 0,
    async probePublic() {
      return minutes() < 10 ? null : { matches: true, url: ARTICLE }
    },
  })
  let lastStage = ''
  const onStage = (stage: string) => {
    lastStage = stage
    if (stage === 'verifying' || stage === 'pending-review') vi.advanceTimersByTime(5000)
  }
  const article = { ...request.article, contentHash: CONTENT_HASH }
  const onReceiptCandidate = async () => {}
  const end = await adapter
    .execute({ ...request, article, onStage, onReceiptCandidate, ...given })
    .catch((error: unknown) => error)
  expect(Math.floor(minutes())).toBe(endsAfter)
  expect(lastStage).toBe(given.automatic ? 'verifying' : 'pending-review')
  expect(end).toMatchObject(endsAfter === 10 ? { url: ARTICLE } : { code: 'ZH_REVIEW_PENDING' })
})
