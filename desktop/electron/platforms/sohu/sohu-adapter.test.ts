import { expect, onTestFinished, test, vi } from 'vitest'
import { publishFail } from '../../publishing/publishing-error.ts'
import { impatientScripts, scriptedRun } from '../kit/testing.ts'
import { SohuPublishingAdapter } from './sohu-adapter.ts'
import { SOHU_LIST } from './sohu-addresses.ts'

const FINISHED_DRAFT = {
  inspect: { ready: true, empty: true },
  fill: { filled: true },
  check: { titleMatches: true, markers: [], matches: true, imageKeys: [] },
  fields: { ready: true },
}

const IMAGE_WINDOW = {
  armImageUpload: async () => true,
  takeImageUpload: async () => ({ uploaded: true }),
  discardImage: async () => {},
}

test.each([
  [[{ login: true }], { login: true }, 'SH_LOGIN_REQUIRED'],
  [[{ login: true }], {}, 'SH_EDITOR_NOT_FOUND'],
  [[{ verification: true }], {}, 'SH_VERIFICATION_REQUIRED'],
])('an editor that says %j and then only %j ends in %s', async (first, later, code) => {
  const inspect = () => first.shift() ?? later
  const { request, options } = scriptedRun('sohu', { inspect }, { resumeEditor: async () => false })
  const pageScripts = impatientScripts('sohu')
  const done = new SohuPublishingAdapter(options).execute({ ...request, pageScripts })
  await expect(done).rejects.toMatchObject({ code })
})

test.each([
  ['SH_ACCOUNT_SETUP_REQUIRED', { imageConfirm: { blocker: 'account-setup-required' } }],
  [
    'SH_COVER_SELECTION_FAILED',
    { cover: { known: true, fromBodyAvailable: true }, coverFromBody: { terminal: true } },
  ],
  ['the boundary was reached', { cover: { known: true, available: true } }],
])('an article with an image: %s', async (end, answers) => {
  let markers = ['marker']
  let isCoverConfirmed = false
  const { request, options } = scriptedRun(
    'sohu',
    {
      ...FINISHED_DRAFT,
      check: () => ({
        ...FINISHED_DRAFT.check,
        ready: true,
        markers,
        imageKeys: ['key'],
        imageCount: 1,
      }),
      image: { opened: true },
      imageConfirm: { confirmed: true },
      'image-settle': () => ({ settled: (markers = []).length === 0 }),
      coverConfirm: () => ({ confirmed: (isCoverConfirmed = true) }),
      ...answers,
      cover: () => ({ ...('cover' in answers && answers.cover), ready: isCoverConfirmed }),
      fields: () => ({ ready: isCoverConfirmed }),
    },
    IMAGE_WINDOW,
  )
  const images = [{ marker: 'marker', alt: '', mime: 'image/png', base64: '' }]
  const done = new SohuPublishingAdapter(options).execute({
    ...request,
    prepared: { title: '标题', html: '', text: '', plain: '', formats: [], images },
    automatic: false,
    beforeSubmit: () =>
      Promise.reject(Object.assign(new Error(end), { code: 'the boundary was reached' })),
  } as Parameters<SohuPublishingAdapter['execute']>[0])
  await expect(done).rejects.toMatchObject({ code: end })
})

test('a draft is handed over behind a guard that never opens', async () => {
  const guard = vi.fn<(input: object) => object>(() => ({ installed: true }))
  const { request, options, log } = scriptedRun('sohu', { ...FINISHED_DRAFT, guard })
  const draft = await new SohuPublishingAdapter(options).prepareDraft(request)
  expect(draft).toEqual({ draftPrepared: true, imageCount: 0, contentHash: 'hash' })
  expect(guard.mock.lastCall).toMatchObject([{ draftOnly: true, allowConfirm: false }])
  expect(log).toEqual(['hand over'])
})

test.each([
  ['/home', [SOHU_LIST]],
  ['/mpfe/v4/contentManagement/news/addarticle', []],
  ['/mpfe/v4/login', []],
])('a window that stays on %s after the click is taken to %j', async (path, wanted) => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const stop = new AbortController()
  const loads: string[] = []
  let nonce: unknown
  let clickedAt: number | undefined
  const { request, options } = scriptedRun(
    'sohu',
    {
      ...FINISHED_DRAFT,
      guard: (input) => ({ installed: Boolean((nonce = input.nonce)) }),
      intent: () => (clickedAt ? { nonce } : {}),
      'submit-target': { ready: true, step: 'editor:发布' },
      'result-link'() {
        const waitedMs = Date.now() - (clickedAt ?? 0)
        if (waitedMs <= 5000 && loads.length > 0) throw new Error('it left too early')
        if (waitedMs > 10_000) stop.abort()
        vi.setSystemTime(Date.now() + 1000)
        return {}
      },
    },
    {
      clickCommand: async () => ({ clicked: Boolean((clickedAt = Date.now())) }),
      url: () => `https://mp.sohu.com${path}`,
      load: async (address: string) => loads.push(address),
    },
  )
  const done = new SohuPublishingAdapter(options).execute({ ...request, signal: stop.signal })
  await expect(done).rejects.toMatchObject({ code: 'EXECUTION_STOPPED' })
  expect(loads).toEqual(wanted)
})

test.each([
  ['SH_DRAFT_NOT_EMPTY', { inspect: { ready: true, empty: false } }],
  ['SH_REVIEW_UNAVAILABLE', { guard: { installed: false } }],
])('nothing is written before %s', async (code, answers) => {
  const fill = vi.fn<() => object>(() => ({ filled: false }))
  const { request, options } = scriptedRun('sohu', { ...FINISHED_DRAFT, fill, ...answers })
  await expect(new SohuPublishingAdapter(options).execute(request)).rejects.toMatchObject({ code })
  expect(fill).not.toHaveBeenCalled()
})

test.each([
  [
    'a dialog that comes up behind the editor',
    { blocker: 'real-name-required' },
    'REALNAME_REQUIRED',
  ],
  ['the step that failed, where no dialog is to blame,', {}, 'REVIEW_UNAVAILABLE'],
  ['the step that failed, where the page tells no more,', undefined, 'REVIEW_UNAVAILABLE'],
])('%s is told of', async (_what, seen, code) => {
  let inspect = (): object => ({ ready: true, empty: true })
  const guard = () => {
    inspect = () => seen ?? publishFail('SH_COMMAND_TIMEOUT', '')
    return {}
  }
  const answers = { ...FINISHED_DRAFT, inspect: () => inspect(), guard }
  const { request, options } = scriptedRun('sohu', answers)
  const done = new SohuPublishingAdapter(options).execute(request)
  await expect(done).rejects.toMatchObject({ code: `SH_${code}` })
})

test.each([
  ['a field', { fields: { ready: false }, ai: { verified: true } }],
  ['the declaration', { ai: { verified: false } }],
])('no permission is asked for while %s is lacking', async (_lack, answers) => {
  const { request, options, log } = scriptedRun('sohu', { ...FINISHED_DRAFT, ...answers })
  const stop = new AbortController()
  let waits = 0
  const done = new SohuPublishingAdapter(options).execute({
    ...request,
    task: { ...request.task, declareAI: true },
    automatic: false,
    signal: stop.signal,
    onStage(stage) {
      if (stage.startsWith('platform-') && ++waits > 3) stop.abort()
    },
  })
  await expect(done).rejects.toMatchObject({ code: 'EXECUTION_STOPPED' })
  expect(log).not.toContain('boundary')
})
