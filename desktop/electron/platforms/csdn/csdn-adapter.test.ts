import { expect, test } from 'vitest'
import { scriptedRun } from '../kit/testing.ts'
import { CsdnPublishingAdapter } from './csdn-adapter.ts'
import { OPENER_STEP } from './csdn-commands.ts'

const EDITOR = {
  inspect: { ready: true, empty: true },
  fill: { filled: true },
  check: { titleMatches: true, markers: [], matches: true },
  'save-draft': { clicked: true },
  'submit-target': { ready: true, step: OPENER_STEP },
}

test('a draft is left to the user, and nothing is asked or clicked', async () => {
  const { log, request, options } = scriptedRun('csdn', EDITOR)
  const draft = await new CsdnPublishingAdapter(options).prepareDraft(request)
  expect(draft).toEqual({ draftPrepared: true, imageCount: 0, contentHash: 'hash' })
  expect(log).toEqual(['hand over'])
})

test('a dialog that does not open fails before the submit boundary', async () => {
  const clickCommand = async () => ({ clicked: false })
  const { log, request, options } = scriptedRun('csdn', EDITOR, { clickCommand })
  await expect(new CsdnPublishingAdapter(options).execute(request)).rejects.toThrow(
    '未打开配置弹窗',
  )
  expect(log).toEqual(['hand over'])
})

test('while a person is waited for, the declaration is written only once its dialog is open', async () => {
  const stop = new AbortController()
  const writes: unknown[] = []
  const ai = ({ write }: Record<string, unknown>) => {
    if (writes.push(write) === 5) stop.abort()
    return { available: writes.length > 2, verified: writes.length > 3 }
  }
  const { request, options } = scriptedRun('csdn', { ...EDITOR, ai })
  const task = { ...request.task, declareAI: true }
  const manual = { ...request, task, automatic: false, signal: stop.signal }
  await expect(new CsdnPublishingAdapter(options).execute(manual)).rejects.toThrow('已停止')
  expect(writes).toEqual([false, false, false, true, false])
})
