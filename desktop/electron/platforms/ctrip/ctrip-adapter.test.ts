import { expect, test } from 'vitest'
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
