import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import { scriptedRun } from '../kit/testing.ts'
import { DouyinPublishingAdapter, type DouyinAdapterOptions } from './douyin-adapter.ts'
import { removePrivateFolder } from './douyin-private-folders.ts'
import { VIDEO, VIDEO_FILE } from './testing.ts'

const WORK = 'https://www.douyin.com/video/7400000000000000001'
const MANAGER = 'https://creator.douyin.com/creator-micro/content/manage'

/** A video's run on a page that takes the work, and whose guard records every click. */
function videoRun(answers: Parameters<typeof scriptedRun>[1], ofWindow: object = {}) {
  const page = { address: 'about:blank', isUploaded: false, intent: false, nonce: '' as unknown }
  const { log, request, options } = scriptedRun(
    'douyin',
    {
      inspect: { ready: true, formReady: true, empty: true },
      'video-uploads': () => ({ uploaded: page.isUploaded }),
      check: { matches: true },
      guard: ({ nonce }) => ({ installed: Boolean((page.nonce = nonce)) }),
      intent: () => (page.intent ? { nonce: page.nonce } : {}),
      'submit-target': { ready: true, step: 'publish' },
      public: { matches: true, url: WORK },
      ...answers,
    },
    {
      url: () => page.address,
      hasSentWork: () => false,
      onWorkSent: () => {},
      registerTempDir: removePrivateFolder,
      uploadDouyinVideo: async () => (page.isUploaded = true),
      writeDouyinFields: async () => ({ filled: true }),
      async clickCommand(name: string, input?: { expectedStep: string }) {
        log.push(input?.expectedStep ?? name)
        page.intent = true
        if (name === 'result-target') page.address = WORK
        return { clicked: true }
      },
      ...ofWindow,
    },
  )
  const adapter = (more: Partial<DouyinAdapterOptions> = {}) =>
    new DouyinPublishingAdapter({
      ...options,
      fetch: async () => new Response(VIDEO_FILE),
      ...more,
    })
  const article = { ...request.article, douyinVideo: VIDEO }
  return { page, log, adapter, request: { ...request, article } }
}

/** Answers the link to the work from the tenth look on. */
function lateLink() {
  let looks = 0
  return {
    'result-link': () => ({ url: ++looks >= 10 ? WORK : '' }),
    'result-target': { ready: true },
  }
}

const granted = (step: string) => ['boundary', 'open', step]

test.each<[string, sentAfter: number, asks: number, log: string[]]>([
  ['is answered once', Infinity, 1, ['refusal', 'cover', ...granted('publish')]],
  ['is a tip once the work was sent', 3, 1, []],
  ['is a tip if the page sends the work seconds later', 4, 9, ['refusal']],
  ['is a tip even if a cover was set by then', 5, 1, ['refusal', 'cover']],
  ['is a tip up to the second click', 6, 1, ['refusal', 'cover', 'boundary', 'open']],
])('a refusal for want of a cover %s', async (_what, sentAfter, asks, events) => {
  let asked = 0
  const { page, log, adapter, request } = videoRun(
    {
      ...lateLink(),
      'auto-recommend-cover'({ force }) {
        if (log.includes('refusal') && !force) return { handled: false }
        log.push(force ? 'cover' : 'refusal')
        page.intent = false
        return { handled: force === true, refused: !force }
      },
    },
    { hasSentWork: () => log.length >= sentAfter && ++asked >= asks },
  )
  expect(await adapter().execute(request)).toEqual({ url: WORK, contentHash: 'hash' })
  expect(log).toEqual([...granted('publish'), ...events, 'result-target', 'dispose'])
})

test.each([
  [['publish', 'confirm', 'publish'], 2],
  [['confirm', 'publish'], 1],
])('after a click that passed, of %j only a confirmation follows', async (offered, taken) => {
  const clicks = () => log.filter((event) => offered.includes(event)).length
  const { log, adapter, request } = videoRun({
    ...lateLink(),
    'submit-target': () => ({ ready: true, step: offered[clicks()] }),
  })
  await adapter().execute(request)
  expect(log.slice(0, -2)).toEqual(offered.slice(0, taken).flatMap(granted))
})

test('a link to a work does not keep the run from its confirmation', async () => {
  const { log, adapter, request } = videoRun({
    'result-link': { url: WORK },
    'result-target': { ready: true },
    'submit-target': () => ({ ready: true, step: log.includes('publish') ? 'confirm' : 'publish' }),
  })
  await adapter().execute(request)
  expect(log.slice(0, -2)).toEqual(['publish', 'confirm'].flatMap(granted))
})

test("a link beside the form is somebody else's", async () => {
  let looks = 0
  const isFormGone = () => looks > 5
  const { log, adapter, request } = videoRun({
    check: () => ({ matches: true, ready: !(log.includes('publish') && ++looks && isFormGone()) }),
    'result-link': () => ({ url: isFormGone() ? WORK : WORK.replace(/1$/u, '2') }),
    'result-target': { ready: true },
  })
  expect(await adapter().execute(request)).toMatchObject({ url: WORK })
})

test('by hand nothing passes in a form that was loaded anew', async () => {
  const stop = new AbortController()
  const permissions: unknown[] = []
  const { log, adapter, request } = videoRun({
    intent: () => (log.includes('open') ? { nonce: '', isUnguarded: true } : {}),
    guard({ allowConfirm }) {
      if (permissions.push(allowConfirm) === 4) stop.abort()
      return { installed: true }
    },
  })
  const done = adapter().execute({ ...request, automatic: false, signal: stop.signal })
  await expect(done).rejects.toMatchObject({ code: 'EXECUTION_STOPPED' })
  expect(permissions.slice(0, 4)).toEqual([false, false, true, false])
})

test("a link on the list of works is not taken for this work's", async () => {
  const outer = new AbortController()
  const { page, log, adapter, request } = videoRun({
    'result-link'() {
      page.address = MANAGER
      outer.abort(Object.assign(new Error('taken over'), { manualTakeover: true }))
      return { url: WORK }
    },
  })
  const observed: unknown[] = []
  const onManualObservation = (source: unknown) => observed.push(source)
  const running = adapter().execute({ ...request, signal: outer.signal, onManualObservation })
  await expect(running).rejects.toMatchObject({ code: 'EXECUTION_STOPPED' })
  expect([log, observed]).toEqual([[...granted('publish'), 'hand over'], []])
})

test('without the assistance an ambiguous page ends the run at once', async () => {
  const { adapter, request } = videoRun({ inspect: { ready: false, ambiguous: true } })
  await expect(adapter().execute(request)).rejects.toMatchObject({ code: 'DYC_EDITOR_AMBIGUOUS' })
})

test('a run that only fills the form never reaches the boundary', async () => {
  const { log, adapter, request } = videoRun({})
  expect(await adapter().prepareDraft(request)).toMatchObject({ draftPrepared: true })
  expect(log).toEqual(['hand over'])
})

test.each([
  ['is stopped before its run', 'stop', false],
  ['gets no window', 'no window', false],
  ['is stopped once its window has the file', 'window', true],
] as const)('the file of a video that %s', async (_case, turn, stays) => {
  const stop = new AbortController()
  const run = videoRun({}, { registerTempDir: () => stop.abort() })
  const request = { ...run.request, signal: stop.signal }
  const openWindow = () => Promise.reject(new Error('no window'))
  const adapter = run.adapter(turn === 'no window' ? { openWindow } : {})
  const prepared = await adapter.prepare(request)
  const folder = prepared.mediaKind === 'video' ? prepared.videoFile.tempDir : ''
  expect(existsSync(folder)).toBe(true)

  if (turn === 'stop') stop.abort()
  else await adapter.execute({ ...request, prepared }).catch(() => {})
  await expect.poll(() => existsSync(folder)).toBe(stays)
  await removePrivateFolder(folder)
})
