import { expect, test } from 'vitest'
import { clicks } from '../../assist/testing.ts'
import { prepareAssistedWindows } from '../../publishing/window/assistance/testing.ts'
import { WECHAT_MP_PAGES } from './wechat-mp-window.ts'

const openAssisted = prepareAssistedWindows()

const RUN = { nonce: 'n', declareAI: true }
const IN_ORDER = {
  guard: { installed: true },
  check: { ready: true, matches: true },
  ai: { available: true, verified: true },
}
const UNAVAILABLE = { clicked: false, reason: 'target-unavailable' }
const OPTIONS_SENT = ['primary', 'publish-options']
const UNNOTIFIED = '<p>未开启群发通知</p>'

/** A dialog that the page's commands don't know, after the steps that its guard has recorded. */
async function openWechat(
  steps: string[],
  content: string,
  label = '好的',
  stage = 'locate-submit',
) {
  const record = JSON.stringify({ nonce: 'n', steps })
  const commandFunction = `function (name) {
    if (name === 'guard') document.__vyrWechatMpSubmitted ??= ${record}
    if (name === 'intent') return { ...document.__vyrWechatMpSubmitted, inPage: true }
    return ${JSON.stringify(IN_ORDER)}[name] ?? { ready: false }
  }`
  const markup = `<textarea></textarea><div role="dialog">${content}<button>${label}</button></div>`
  const draft = await openAssisted(
    markup,
    { [stage]: clicks(label) },
    {
      ...WECHAT_MP_PAGES,
      address: 'https://mp.weixin.qq.com/cgi-bin/appmsg?action=edit',
      commandFunction,
    },
  )
  await draft.browser.command('guard', { ...RUN, allowConfirm: true })
  return draft
}

test('an assisted click continues the steps that the page has recorded', async () => {
  const { browser, poll } = await openWechat(OPTIONS_SENT, UNNOTIFIED)
  const step = 'publish-without-notification'
  expect(await poll(12, 'submit-target', RUN)).toMatchObject({ ready: true, step })
  expect(await browser.clickCommand('submit-target', RUN)).toMatchObject({ clicked: true, step })

  const intent = { step, steps: [...OPTIONS_SENT, step], final: true }
  expect(await browser.command('intent', RUN)).toMatchObject(intent)
  await expect.poll(() => browser.command('intent', RUN)).toMatchObject({ ...intent, inPage: true })
})

test.each<[string, ...Parameters<typeof openWechat>]>([
  ['as the first step', [], UNNOTIFIED],
  ['in options that nobody has read', ['primary'], UNNOTIFIED],
  ['where the notification is on again', OPTIONS_SENT, '<p>已开启群发通知</p>'],
  ['beside a switch', OPTIONS_SENT, `${UNNOTIFIED}<input type="checkbox" checked>`],
  ['that offers to notify', OPTIONS_SENT, UNNOTIFIED, '开启通知'],
  ['to clear a dialog away', ['primary'], '<p>新的声明</p>', '同意以上声明', 'dismiss-modal'],
])('no control is clicked %s', async (_case, ...page) => {
  const { browser, poll, expectClicks } = await openWechat(...page)
  expect(await poll(12, 'submit-target', RUN)).toEqual({ ready: false })
  expect(await browser.clickCommand('submit-target', RUN)).toEqual(UNAVAILABLE)
  await expectClicks([])
})
