/*
 * Asks questions on a prepared chat site whose usual send button is dead, with a scripted service
 * in place of the real assistance. One test follows advice that names the right control; the
 * others check that useless or harmful advice sends nothing.
 */
import { expect, test } from 'vitest'
import { clicks, scriptedService } from '../../assist/testing.ts'
import { ANSWER, openChat, prepareChatSite, QUESTION, QUICK } from '../chat-testing.ts'

const site = prepareChatSite()

/** The control that the fixed rules know is dead; a new one has taken over. */
const REDESIGN = `$('button').disabled = true
  add('<button onclick="send()">问一问</button><button onclick="send()">清空对话</button>')`

async function askRedesigned(service: ReturnType<typeof scriptedService>) {
  site.script = REDESIGN
  const { chat } = await openChat({ diagnosticContext: { jobId: 'job' }, ...service })
  return chat.ask(QUESTION, QUICK)
}

test('a changed engine is asked through the control that the service names', async () => {
  const service = scriptedService({ 'monitor-submit': clicks('问一问') })
  const { observation } = await askRedesigned(service)
  expect([observation.answer, site.sends]).toEqual([ANSWER, [QUESTION]])
  // The service is consulted about the page, but the question's text must not appear in any
  // request to it.
  expect(JSON.stringify(service.requests)).not.toContain(QUESTION)
  expect(service.events).toMatchObject([
    { code: 'AI_FALLBACK_SUCCEEDED', details: { engine: 'deepseek', jobId: 'job' } },
  ])
})

test.each([
  ['knows nothing', scriptedService()],
  ['names a control that destroys', scriptedService({ 'monitor-submit': clicks('清空对话') })],
])('nothing is sent when the service %s', async (_case, service) => {
  await expect(askRedesigned(service)).rejects.toMatchObject({ code: 'ENGINE_INPUT_NOT_READY' })
  // The service was consulted once and its advice not followed. Both new buttons call the same
  // send function, so a click on the wrong one would show in site.sends.
  expect([service.stages(), site.sends]).toEqual([['monitor-submit'], []])
})
