import { expect, test, vi } from 'vitest'
import { scriptedRun } from '../kit/testing.ts'
import type { ExecuteOptions } from '../../publishing/adapter-contract.ts'
import type { StageOptions } from './shared/steps.ts'
import { XiaohongshuPublishingAdapter } from './xiaohongshu-adapter.ts'
import type { PlatformWindowInput } from '../kit/run-adapter.ts'

type Answers = Parameters<typeof scriptedRun>[1]

const NOTE = `https://www.xiaohongshu.com/explore/${'a'.repeat(24)}`
const HOME = 'https://creator.xiaohongshu.com/new/home'
const READY = { inspect: { ready: true, empty: true }, fill: { filled: true } }
const QUIET_WINDOW = {
  imagePreviewDiagnostics: () => ({ requests: [] }),
  longformPublicationDiagnostics: () => undefined,
}
const PROVED = {
  ready: true,
  finalUiVerified: true,
  officialGenerationInputVerified: true,
  officialTransactionVerified: true,
}

/** A run with one image, which the editor binds as "a". */
function runWithImage(
  answers: Answers,
  prepare: (stages: Pick<StageOptions, 'onStage'>) => object = () => ({}),
  wishes: Partial<ExecuteOptions> = {},
) {
  const bound = { ready: true, sourceMatches: true, imageKeys: ['a'], imageCount: 1, markers: [] }
  const { log, request, options } = scriptedRun(
    'xiaohongshu',
    {
      ...READY,
      check: { ready: true, titleMatches: true, markers: ['m'] },
      image: { opened: true },
      imageConfirm: { editorBound: true, imageKeys: ['a'] },
      'source-check': bound,
      ...answers,
    },
    {
      ...QUIET_WINDOW,
      armImageUpload: async () => true,
      takeImageUpload: async () => ({ uploaded: true }),
      discardImage: async () => {},
      imageTransportDiagnostics: () => ({ stage: 'not-observed' }),
      callUser: () => log.push('call'),
      prepareLongformFinalForm: async (stages: StageOptions) => prepare(stages),
      submitLongformFinalForm: async () => void log.push('submit'),
      prepareManualLongformSubmission: () => Promise.reject(new Error('released')),
    },
  )
  const prepared = { title: '标题', html: '<p>正文</p>', text: '正文', images: [{ marker: 'm' }] }
  const adapter = new XiaohongshuPublishingAdapter(options)
  return { log, outcome: adapter.execute({ ...request, ...wishes, prepared: prepared as never }) }
}

test.each<[string, Answers, string, string]>([
  ['a restored draft', { fill: { reason: 'not-empty' } }, 'XHS_FILL_FAILED', '已有草稿'],
  ['no image entry', { image: {} }, 'XHS_IMAGE_UPLOAD_UNSUPPORTED', '（传输观测：未观察到'],
  [
    'a lost caret',
    { image: { stage: 'position-unconfirmed' } },
    'XHS_IMAGE_POSITION_UNCONFIRMED',
    '未交付图片文件',
  ],
  [
    'a draft that names another key than the confirmation',
    { 'source-check': { ready: true, imageKeys: ['b'], imageCount: 1 } },
    'XHS_IMAGE_IDENTITY_CHANGED',
    '身份或顺序',
  ],
  [
    'a failed binding store',
    { 'source-check': { ready: false, reason: 'body-changed' } },
    'XHS_IMAGE_IDENTITY_CHANGED',
    '身份或顺序',
  ],
])('%s stops the run', async (_case, answers, code, text) => {
  const { log, outcome } = runWithImage(answers)
  await expect(outcome).rejects.toMatchObject({ code, message: expect.stringContaining(text) })
  expect(log).toEqual(['hand over'])
})

test.each([
  ['a sign-in that ends on the home page', HOME, true, 2],
  ['a login page', HOME, false, 1],
  ['a sign-in that goes on at another host', NOTE, true, 1],
])(
  'after %s the editor is loaded as often as it may',
  async (_case, address, isSignedIn, loads) => {
    let looks = 0
    const loadEditor = vi.fn(async () => {})
    const { request, options } = scriptedRun(
      'xiaohongshu',
      { inspect: () => ({ ready: false, ambiguous: (looks += 1) > 5 }) },
      { loadEditor, url: () => address, authenticated: async () => isSignedIn },
    )
    await expect(new XiaohongshuPublishingAdapter(options).execute(request)).rejects.toMatchObject({
      code: 'XHS_EDITOR_AMBIGUOUS',
      message: expect.stringContaining('核对步骤：进入编辑器'),
    })
    expect(loadEditor).toHaveBeenCalledTimes(loads)
  },
)

test("an image's first key is the one that counts", async () => {
  const keys = ['first', 'a']
  const drafts = [{ ready: false, reason: 'source-representation-unconfirmed' }]
  const { outcome } = runWithImage({
    imageConfirm: () => ({ editorBound: true, imageKeys: [keys.shift()] }),
    'source-check': () =>
      drafts.shift() ?? { ready: true, sourceMatches: true, imageKeys: ['a'], imageCount: 1 },
  })
  await expect(outcome).rejects.toMatchObject({ code: 'XHS_IMAGE_IDENTITY_CHANGED' })
})

test.each([
  [{ ready: false, preparationStage: 'layout' }, 'XHS_LAYOUT_REVIEW_REQUIRED'],
  [{ ...PROVED, finalUiVerified: false }, 'XHS_FINAL_FORM_UNCONFIRMED'],
  [{ ...PROVED, officialTransactionVerified: false }, 'XHS_GENERATED_CARDS_REVIEW_REQUIRED'],
  [{ ...PROVED, officialGenerationInputVerified: false }, 'XHS_GENERATED_CARDS_REVIEW_REQUIRED'],
])('a preparation that ends with %j is not submitted', async (preparation, code) => {
  const { log, outcome } = runWithImage({}, () => preparation)
  const diagnostic = { formTrace: [{ command: 'preparation-finished' }] }
  await expect(outcome).rejects.toMatchObject({ code, diagnostic })
  expect(log).toEqual(['hand over'])
})

test.each([
  [true, ['platform-fields', 'ai-declaration', 'platform-review']],
  [false, ['platform-fields']],
])(
  'nobody is called to what the run prepares by itself (unattended: %s)',
  async (automatic, told) => {
    const stages: string[] = []
    const { log, outcome } = runWithImage(
      {},
      ({ onStage }) => {
        for (const stage of ['ai-declaration', 'platform-review'] as const) onStage?.(stage)
        return { ready: false, preparationStage: 'layout' }
      },
      { automatic, onStage: (stage) => stages.push(stage) },
    )
    await expect(outcome).rejects.toMatchObject({ code: 'XHS_LAYOUT_REVIEW_REQUIRED' })
    expect(stages.slice(stages.indexOf('platform-fields'))).toEqual(told)
    expect(log).toEqual(['hand over'])
  },
)

test('a person is called when their form is released, and not before', async () => {
  const byHand = { automatic: false, onReceiptCandidate: async () => {} }
  const { log, outcome } = runWithImage({}, () => PROVED, byHand)
  await expect(outcome).rejects.toThrow('released')
  expect(log).toEqual(['hand over'])
})

test('on the older path each step is clicked once, and only the note of that click may load', async () => {
  const guards: Record<string, unknown>[] = []
  let intent = {}
  let gate: PlatformWindowInput['onNavigation']
  const { log, request, options } = scriptedRun(
    'xiaohongshu',
    {
      ...READY,
      check: { ready: true, titleMatches: true, matches: true, markers: [], imageKeys: [] },
      guard: (input) => ({ installed: guards.push(input) > 0 }),
      intent: () => intent,
      'submit-target': () => ({ ready: true, step: log.length < 4 ? 'publish' : 'confirm' }),
    },
    {
      ...QUIET_WINDOW,
      prepareNativeInput: async () => log.push('input') > 0,
      async clickCommand(name: string) {
        if (name === 'submit-target') log.push('click')
        return { clicked: true }
      },
    },
  )
  const stop = new AbortController()
  const outcome = new XiaohongshuPublishingAdapter({
    ...options,
    openWindow(input) {
      gate = input.onNavigation
      return options.openWindow()
    },
  }).execute({ ...request, signal: stop.signal })

  await expect.poll(() => log).toHaveLength(8)
  expect(await gate?.(NOTE)).toBe(false)
  intent = { nonce: guards[0]?.nonce }
  expect([await gate?.(NOTE), await gate?.(`${NOTE}b`)]).toEqual([true, false])
  stop.abort()
  await expect(outcome).rejects.toMatchObject({ code: 'EXECUTION_STOPPED' })
  expect(log.join(' ')).toBe('input boundary open click input boundary open click dispose')
  expect(guards.filter(({ allowConfirm }) => allowConfirm)).toMatchObject([
    { singleUse: true },
    { singleUse: true },
  ])
})

test('a person may publish only once the draft is whole and declared, and in no later editor', async () => {
  const draft = { ready: true, titleMatches: true, matches: true, markers: [], imageKeys: [] }
  const declaration = { available: false, verified: false }
  const intent = { nonce: '', isUnguarded: false }
  const { log, request, options } = scriptedRun(
    'xiaohongshu',
    { ...READY, check: draft, ai: declaration, intent },
    QUIET_WINDOW,
  )
  const stop = new AbortController()
  let stage = ''
  const outcome = new XiaohongshuPublishingAdapter(options).execute({
    ...request,
    task: { ...request.task, declareAI: true },
    automatic: false,
    signal: stop.signal,
    onStage: (reached) => (stage = reached),
  })

  await expect.poll(() => stage).toBe('ai-declaration')
  draft.matches = false
  await expect.poll(() => stage).toBe('content-changed')
  declaration.verified = true
  stage = ''
  await expect.poll(() => stage).toBe('content-changed')
  expect(log).toEqual([])

  draft.matches = true
  await expect.poll(() => stage).toBe('platform-review')
  // The editor was loaded anew, and nobody knows what it had sent.
  intent.isUnguarded = true
  await expect.poll(() => stage).toBe('content-changed')
  stop.abort()
  await expect(outcome).rejects.toMatchObject({ code: 'EXECUTION_STOPPED' })
  expect(log).toEqual(['boundary', 'open', 'dispose'])
})
