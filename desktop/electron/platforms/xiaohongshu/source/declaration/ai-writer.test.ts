import { expect, test } from 'vitest'
import type { StepWindow } from '../../shared/steps.ts'
import type { AiResult } from './ai-diagnostics.ts'
import { clearOfImageGuide, createXiaohongshuAiWriter } from './ai-writer.ts'
import type { AttemptWindow } from './native-attempt.ts'

const ACTIONS: Record<string, object> = {
  'ai-guide-close-target': { action: 'dismiss-image-guide', step: 'ai-guide' },
  'ai-open-target': { action: 'open-declaration', step: 'ai-open' },
  'ai-select-target': { action: 'select-ai', step: 'ai-select' },
}
const BEGUN = { ready: true, available: true, kind: 'select' }

test.each<[string, Record<string, object>, string, string]>([
  [
    'closes a guide first',
    { 'ai-native-begin': { ...BEGUN, guideVisible: true } },
    'ai-guide-close-target guide-closed ai-open-target opened ai-select-target selected',
    'awaiting-readback',
  ],
  [
    'leaves an open menu open',
    { 'ai-native-begin': { ...BEGUN, menuOpen: true } },
    'ai-select-target selected',
    'awaiting-readback',
  ],
  [
    'leaves a choice that stands',
    { 'ai-native-begin': { ...BEGUN, alreadySelected: true } },
    '',
    'already-selected',
  ],
  [
    'clicks nothing that is covered',
    { 'ai-open-target': { ready: false, reason: 'obscured' } },
    'failed',
    'open-obscured',
  ],
  [
    "doesn't open a menu twice",
    { 'ai-native-state': { ready: true } },
    'ai-open-target opened failed',
    'menu-timeout',
  ],
  [
    "repeats no page's words",
    { 'ai-native-begin': { ready: false, stage: '页面文字' } },
    'failed',
    'unconfirmed',
  ],
])('the one attempt %s', async (_behaviour, answers, steps, stage) => {
  const log: string[] = []
  const window = {
    url: () => 'https://creator.xiaohongshu.com/',
    async command(name: string, { phase }: { phase?: string }) {
      if (phase) log.push(phase)
      return answers[name] ?? { ...BEGUN, optionReady: true }
    },
    async clickCommand(name: string) {
      log.push(name)
      return { clicked: true, ...ACTIONS[name] }
    },
  } as unknown as AttemptWindow
  const writeAi = createXiaohongshuAiWriter(window, { timeoutMs: 1 })

  await writeAi()
  expect(await writeAi()).toMatchObject({ stage, verified: false })
  expect(log.join(' ')).toBe(steps)
})

test('an attempt sends nothing more once the window shows another address', async () => {
  const sent: string[] = []
  const window = {
    url: () => `https://creator.xiaohongshu.com/${sent.length}`,
    async command(name: string) {
      sent.push(name)
      return BEGUN
    },
  } as unknown as AttemptWindow
  expect(await createXiaohongshuAiWriter(window)()).toMatchObject({ stage: 'document-changed' })
  expect(sent).toEqual(['ai-native-begin'])
})

test.each([
  ['guide-closed', ['look', 'look', 'click', 'click']],
  ['guide-absent', ['look', 'click']],
])('what is covered is tried again only after %s', async (stage, steps) => {
  const log: string[] = []
  const window: StepWindow = {
    url: () => '',
    command: async () => (log.push('look'), { ready: false, reason: 'obscured' }),
    clickCommand: async () => (log.push('click'), { clicked: false, reason: 'target-unavailable' }),
  }
  const form = clearOfImageGuide(window, async () => ({ stage }) as AiResult)
  await form.command('final-title-target')
  await form.clickCommand('final-title-target')
  expect(log).toEqual(steps)
})
