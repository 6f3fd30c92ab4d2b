import { expect, test } from 'vitest'
import { CTRIP_EDITOR } from '../../accounts/login-rules/platform-editors.ts'
import { sha256 } from '../../core/digest.ts'
import { CTRIP } from '../../core/settings/platforms.ts'
import { canonicalJson } from '../../publishing/content/content-hash.ts'
import type { PublishingMaterials } from '../../publishing/content/publishing-materials.ts'
import { scriptedRun } from '../kit/testing.ts'
import { CtripPublishingAdapter } from './ctrip-adapter.ts'

const EDITOR = {
  inspect: { ready: true, empty: true },
  focus: { ok: true, x: 1, y: 1 },
  'input-state': { ready: true, focused: true, empty: true, matches: true, titleMatches: true },
  check: { ready: true, matches: true, location: '西湖' },
  fields: { ready: true },
  'submit-target': { ready: true, step: 'publish' },
}

test('content that comes prepared needs the facts too, before any window opens', async () => {
  const { log, request, options } = scriptedRun('ctrip', EDITOR)
  const prepared = { title: '题', html: '', text: '', plain: '', formats: [], images: [] }
  const done = new CtripPublishingAdapter(options).execute({ ...request, prepared })
  await expect(done).rejects.toMatchObject({ code: 'CTRIP_MATERIALS_REQUIRED' })
  expect(log).toEqual([])
})

test('a diagnosis neither publishes nor takes a post for its own', async () => {
  let polls = 0
  const url = () => (++polls < 4 ? 'about:blank' : 'https://you.ctrip.com/travels/a/1.html')
  const { log, request, options } = scriptedRun('ctrip', EDITOR, { url })
  const done = new CtripPublishingAdapter({ ...options, diagnosticOnly: true }).execute(request)
  await expect(done).rejects.toMatchObject({ code: 'CTRIP_DIAGNOSTIC_ONLY' })
  expect(log).toEqual(['hand over'])
})

test('an editor that is not empty when it has the caret gets no text', async () => {
  const answers = { ...EDITOR, 'input-state': { ...EDITOR['input-state'], empty: false } }
  const { request, options } = scriptedRun('ctrip', answers)
  const done = new CtripPublishingAdapter({ ...options, diagnosticOnly: true }).execute(request)
  await expect(done).rejects.toMatchObject({ code: 'CTRIP_FILL_FAILED' })
})

test('on a sign-in page the run only looks', async () => {
  const looks = [{ login: true }, { login: true }]
  const { request, options } = scriptedRun('ctrip', {
    ...EDITOR,
    inspect: () => looks.shift() ?? { ready: true, empty: false },
    openComposer: () => expect.unreachable(),
  })
  const done = new CtripPublishingAdapter({ ...options, diagnosticOnly: true }).execute(request)
  await expect(done).rejects.toMatchObject({ code: 'CTRIP_DRAFT_NOT_EMPTY' })
})

test('whoever takes long to sign in still gets back to the editor', async () => {
  let looks = 0
  let loads = 0
  const path = () => (looks < 6 ? 'login?back=home' : 'home?from=login')
  const { request, options } = scriptedRun(
    'ctrip',
    { ...EDITOR, inspect: () => ({ login: ++looks < 6, ready: loads > 1, empty: false }) },
    {
      url: () => `https://${CTRIP.creatorHost}/${path()}`,
      authenticated: async () => true,
      loadEditor: async () => void (loads += 1),
    },
  )
  const done = new CtripPublishingAdapter({ ...options, diagnosticOnly: true }).execute(request)
  await expect(done).rejects.toMatchObject({ code: 'CTRIP_DRAFT_NOT_EMPTY' })
  expect([looks, loads]).toEqual([7, 2])
})

/** An article with its facts, as a note without pictures. */
function publishableNote() {
  const [title, content] = ['题', '<p>甲</p><img src="/a.png">']
  const location = { name: '西湖', address: '龙井路 1 号' }
  const material = { kind: 'unknown' as const, capturedOn: '', location, confirmedAt: '' }
  const materials: PublishingMaterials = {
    version: 2,
    images: [{ assetId: '', url: '', name: '', material }],
    capturedOn: '',
    location,
    publicationLocation: { source: 'article', ...location },
    publicationDate: '',
  }
  const materialsHash = sha256(canonicalJson([title, content, materials]))
  return {
    article: { title, content, contentHash: 'hash', materials, materialsHash },
    prepared: { title, html: '', text: '甲', plain: '甲', formats: [], images: [] },
  }
}

test.each([
  ['a confirmation is clicked behind a boundary of its own', 'confirm', 2],
  ['no other control is, as it might publish a second note', 'dialog:重试', 1],
])('after the publish click %s', async (_behaviour, step, clickCount) => {
  const stop = new AbortController()
  let nonce: unknown
  let clicks = 0
  let laterPolls = 0
  const { log, request, options } = scriptedRun(
    'ctrip',
    {
      ...EDITOR,
      guard: (input) => ({ installed: Boolean((nonce = input.nonce)) }),
      intent: () => (clicks > 0 ? { nonce } : {}),
      'submit-target': () => ({ ready: true, step: clicks > 0 ? step : 'publish' }),
      'result-target'() {
        if (++laterPolls > 3) stop.abort()
        return { ready: false }
      },
    },
    { clickCommand: async () => ({ clicked: ++clicks > 0 }) },
  )
  const adapter = new CtripPublishingAdapter(options)
  const done = adapter.execute({ ...request, ...publishableNote(), signal: stop.signal })
  await expect(done).rejects.toMatchObject({ code: 'EXECUTION_STOPPED' })
  const boundaries = log.filter((event) => event === 'boundary')
  expect([clicks, boundaries.length]).toEqual([clickCount, clickCount])
})

test('by hand nothing passes in an editor that was loaded anew', async () => {
  const stop = new AbortController()
  const permissions: unknown[] = []
  const answers = {
    ...EDITOR,
    intent: () => (log.includes('open') ? { nonce: '', isUnguarded: true } : {}),
    guard({ allowConfirm }: Record<string, unknown>) {
      if (permissions.push(allowConfirm) === 4) stop.abort()
      return { installed: true }
    },
  }
  const { log, request, options } = scriptedRun('ctrip', answers, { url: () => CTRIP_EDITOR })
  const byHand = { ...request, ...publishableNote(), automatic: false, signal: stop.signal }
  const done = new CtripPublishingAdapter(options).execute(byHand)
  await expect(done).rejects.toMatchObject({ code: 'EXECUTION_STOPPED' })
  expect(permissions.slice(0, 4)).toEqual([false, false, true, false])
})
