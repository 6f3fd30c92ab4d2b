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
