import { expect, test, vi } from 'vitest'
import { NOTE } from '../shared/testing.ts'
import { NOTE_ORIGIN } from '../xiaohongshu-addresses.ts'
import {
  completeXiaohongshuLongformPublication,
  type PublicationOptions,
  type PublicationWindow,
} from './publication-driver.ts'
import { NONCE, observedForm, SUCCESS, type PostChanges } from './testing.ts'

const FINAL = {
  ready: true,
  finalUiVerified: true,
  officialGenerationInputVerified: true,
  officialTransactionVerified: true,
  cardCount: 2,
}
const RECEIPT = { url: `${NOTE_ORIGIN}/explore/${NOTE.noteId}`, contentHash: 'a'.repeat(64) }

interface Case {
  /** Null if the click leads to none. */
  post?: PostChanges | null
  window?: Partial<PublicationWindow>
  options?: Partial<PublicationOptions>
}

async function publication({ post: changes, window, options }: Case = {}) {
  vi.spyOn(console, 'log').mockReturnValue()
  const { observer, post } = await observedForm()
  const steps: string[] = []
  const verify = vi.fn<NonNullable<PublicationWindow['verifyLongformCreatorPublication']>>(
    async () => {
      steps.push('verify')
      return { matches: true, reason: 'creator-publication-matched' }
    },
  )
  const outcome = completeXiaohongshuLongformPublication(
    {
      async submitLongformFinalForm() {
        steps.push('click')
        if (changes !== null) post(changes)
        observer.acceptIntent(NONCE)
        return { clicked: true, consumed: true }
      },
      async prepareManualLongformSubmission() {
        steps.push('release')
        observer.acceptIntent(NONCE)
      },
      url: () => 'about:blank',
      longformPublicationDiagnostics: () => observer.snapshot(),
      longformPublicationResult: () => observer.getResult(),
      longformPublicationReadbackCandidate: () => observer.getReadbackCandidate(),
      verifyLongformCreatorPublication: verify,
      ...window,
    },
    {
      final: FINAL,
      finalFields: NOTE,
      nonce: NONCE,
      pollMs: 0,
      contentHash: RECEIPT.contentHash,
      beforeSubmit: async () => {},
      onReceiptCandidate: async () => void steps.push(await Promise.resolve('saved')),
      onStage: (stage) => steps.push(stage),
      ...options,
    },
  )
  return { outcome, steps, verify, post }
}

test("the note is saved, then verified against the form's fields, with the run's time left", async () => {
  const options = { now: () => 1000, deadline: 601_000 }
  const startedAt = Date.now()
  const { outcome, steps, verify } = await publication({ post: { desc: '别的话' }, options })
  expect(await outcome).toEqual(RECEIPT)
  expect(steps).toEqual(['platform-review', 'click', 'result-link', 'saved', 'verifying', 'verify'])
  const [baseline, { deadline } = {}] = verify.mock.calls[0] ?? []
  expect(baseline).toEqual(NOTE)
  expect(deadline).toBeGreaterThanOrEqual(startedAt + 600_000)
})

test('a released form waits as a review, until the person has clicked', async () => {
  const followLongformClick = vi.fn(async () => {})
  const { outcome, steps, post } = await publication({
    window: { followLongformClick },
    options: { automatic: false },
  })
  await expect.poll(() => steps).toEqual(['platform-review', 'release', 'platform-review'])
  await expect.poll(() => followLongformClick).toHaveBeenCalled()
  post()
  expect(await outcome).toEqual(RECEIPT)
  expect(steps.slice(3)).toEqual(['result-link', 'saved', 'verifying', 'verify'])
})

test.each([
  ['refuses', { answer: { success: false } }],
  ['never got', null],
])('a note that the platform %s goes out once a captcha is passed', async (_fate, first) => {
  const { outcome, post } = await publication({
    post: first,
    window: { followLongformClick: async () => post() },
  })
  expect(await outcome).toEqual(RECEIPT)
})

test('a page that has taken its time to send a note may take as long to send it anew', async () => {
  let looks = 0
  const { outcome, post } = await publication({
    post: null,
    window: {
      async followLongformClick() {
        looks += 1
        if (looks === 25) post({ answer: { success: false } })
        if (looks === 30) post()
      },
    },
  })
  expect(await outcome).toEqual(RECEIPT)
})

test('a run that ends before it has looked still tells that the page has sent the note', async () => {
  const onIntent = vi.fn()
  const stop = new AbortController()
  const { outcome, post } = await publication({
    window: {
      async followLongformClick() {
        post()
        stop.abort()
      },
    },
    options: { automatic: false, signal: stop.signal, onIntent },
  })
  await expect(outcome).rejects.toMatchObject({ name: 'AbortError' })
  expect(onIntent).toHaveBeenCalled()
})

test.each<[string, Case['options']]>([
  ['XHS_GENERATION_UNCONFIRMED', { final: { ...FINAL, officialTransactionVerified: false } }],
  ['SUBMISSION_PERMISSION_REQUIRED', { beforeSubmit: undefined }],
  ['RECEIPT_CHECKPOINT_UNAVAILABLE', { onReceiptCandidate: undefined }],
])('%s comes before any click', async (code, options) => {
  const { outcome, steps } = await publication({ options })
  await expect(outcome).rejects.toMatchObject({ code })
  expect(steps).toEqual([])
})

test.each<[string, string, Case]>([
  [
    'a click that the guard never saw',
    '提交结果尚未确认',
    { window: { submitLongformFinalForm: async () => ({ clicked: true }) } },
  ],
  ['a failed request', '未能完整读回', { post: { response: { status: 500 } } }],
  ['a request without the declaration', '未能完整读回', { post: { origin: 0 } }],
  ['no click in time', '等待超时', { options: { automatic: false, deadline: 0 } }],
  ['a refusing answer', '尚未确认同一篇', { post: { answer: { ...SUCCESS, success: false } } }],
  ['another number of cards', '尚未确认同一篇', { options: { final: { ...FINAL, cardCount: 3 } } }],
  ["another run's request", '尚未确认同一篇', { options: { nonce: NONCE.replace('1', '2') } }],
  ['ids that no checkpoint takes', '未能保存', { post: { ids: ['a=', 'b'] } }],
  [
    'a failed save',
    '未能保存',
    { options: { onReceiptCandidate: () => Promise.reject(new Error('full')) } },
  ],
  [
    'a match of something else',
    '尚未核对到',
    {
      window: {
        verifyLongformCreatorPublication: async () => ({ matches: true, reason: 'other' }),
      },
    },
  ],
])('%s is unconfirmed', async (_case, message, given) => {
  const { outcome, steps } = await publication(given)
  await expect(outcome).rejects.toMatchObject({
    code: 'XHS_PUBLICATION_UNCONFIRMED',
    message: expect.stringContaining(message),
  })
  expect(steps).not.toContain('verify')
})
