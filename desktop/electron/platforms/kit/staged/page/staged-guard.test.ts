import { expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import enterManualMode from '../../../../publishing/window/page/enter-manual-mode.page.ts'
import { clicksOn, element, showMarkup } from '../../page/testing.ts'
import { stagedGuardCommands, type StagedGuard } from './staged-guard.ts'

const SOUND = { matches: true, coverReady: true, aiReady: true }
const nonce = 'run'

function guardedPage(rules: Partial<StagedGuard<object>> = {}) {
  showMarkup(`<form><button id="publish" type="button">发布</button></form>
    <div role="dialog"><h2>发布确认</h2><button id="confirm">确认发布</button></div>
    <div role="dialog"><h2>选择封面</h2><button id="other">发布</button></div>`)
  const listening = vi.spyOn(document, 'addEventListener')
  onTestFinished(() => {
    for (const call of listening.mock.calls) document.removeEventListener(...call)
    vi.restoreAllMocks()
  })
  const verdict = { ...SOUND }
  const labels = ['发布', '确认发布']
  const commands = stagedGuardCommands({ word: 'Test', labels, judge: () => verdict, ...rules })
  const permit = (allowedStep: string | false, automatic = false) =>
    commands.guard({
      nonce,
      declareAI: false,
      automatic,
      allowConfirm: allowedStep !== false,
      allowedStep: allowedStep || '',
    })
  const reaches = (selector: string) => {
    const clicks = clicksOn(selector)
    element(selector).click()
    return clicks.count === 1
  }
  return { ...commands, verdict, permit, reaches }
}

test('each step passes once, in its order and only with its own permission', () => {
  const page = guardedPage()
  const passing = () => ['#other', '#confirm', '#publish'].filter(page.reaches)
  page.permit(false)
  expect(passing()).toEqual([])
  expect(page['submit-target']({ nonce })).toMatchObject({ reason: 'authorization' })
  page.permit('confirmation')
  expect(passing()).toEqual([])
  page.permit('primary')
  expect([passing(), passing()]).toEqual([['#publish'], []])
  expect(page['submit-target']({ nonce, probe: true })).toMatchObject({ step: 'confirmation' })
  expect(page['submit-target']({ nonce })).toMatchObject({ reason: 'stage' })
  page.permit('confirmation')
  expect([passing(), passing()]).toEqual([['#confirm'], []])
  expect(page.intent()).toMatchObject({ nonce, steps: ['primary', 'confirmation'] })
})

test.each([
  ['content', { matches: false }],
  ['cover', { coverReady: false }],
  ['ai', { aiReady: false }],
  ['platform-error', { error: { code: 'PLATFORM_REJECTED', message: '' } }],
])('a permitted click is blocked for %s', (reason, change) => {
  const page = guardedPage()
  page.permit('primary')
  Object.assign(page.verdict, change)
  expect(page['submit-target']({ nonce })).toMatchObject({ ready: false, reason })
  expect([page.reaches('#publish'), page.intent()]).toEqual([false, null])
})

test('once the last click has passed, the platform’s own second attempt is blocked', () => {
  const page = guardedPage()
  document.body.insertAdjacentHTML('beforeend', '<button id="again">重新发布</button>')
  page.permit('')
  const steps = ['#publish', '#again', '#confirm']
  const passing = () => steps.filter(page.reaches)
  expect([passing(), passing()]).toEqual([steps, []])
})

test('a control that only looks disabled does not use up its step', () => {
  const page = guardedPage()
  page.permit('primary')
  element('#publish').ariaDisabled = 'true'
  expect([page.reaches('#publish'), page.intent()]).toEqual([false, null])
})

test('an unattended run lets only the real click on the armed control pass, press included', async () => {
  const page = guardedPage({ watchesPress: true })
  const clicks = clicksOn('#publish')
  const now = vi.spyOn(Date, 'now').mockReturnValue(0)
  page.permit('primary', true)
  page['submit-target']({ nonce, probe: true })
  await userEvent.click(element('#publish'))
  page['submit-target']({ nonce })
  element('#publish').click()
  now.mockReturnValue(60_000)
  await userEvent.click(element('#publish'))
  expect([clicks.count, page.intent()]).toEqual([0, null])
  expect(page['submit-target']({ nonce, probe: true })).toMatchObject({ missed: true })

  page['submit-target']({ nonce })
  await userEvent.dblClick(element('#publish'))
  expect(clicks.count).toBe(1)
  expect(page.intent()).toMatchObject({ steps: ['primary'], eventType: 'click' })
})

test('where the press counts, a person may hold the button down, and a key uses nothing up', async () => {
  const page = guardedPage({ watchesPress: true })
  const clicks = clicksOn('#publish')
  const now = vi.spyOn(Date, 'now').mockReturnValue(0)
  element('#publish').addEventListener('mousedown', () => now.mockReturnValue(60_000))
  page.permit('')
  element('#publish').focus()
  await userEvent.keyboard('{Enter}')
  expect([clicks.count, page.intent()]).toEqual([0, null])
  await userEvent.dblClick(element('#publish'))
  expect(clicks.count).toBe(1)
})

test('a click that was made in time submits its form, however late the page hears of it', async () => {
  const page = guardedPage()
  const submitted = vi.fn((event: Event) => event.preventDefault())
  element('form').addEventListener('submit', submitted)
  element('#publish').setAttribute('type', 'submit')
  const now = vi.spyOn(Date, 'now').mockReturnValue(0)
  page.permit('primary', true)
  page['submit-target']({ nonce })
  const stall = () => {
    now.mockReturnValue(60_000)
    vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 60_000)
  }
  window.addEventListener('click', stall, { capture: true, once: true })
  await userEvent.click(element('#publish'))
  expect(submitted).toHaveBeenCalledOnce()
})

test('a person who leaves the publish dialog may begin anew, until its button has passed', async () => {
  const page = guardedPage()
  const dialog = element('[role=dialog]')
  const cancel = document.createElement('button')
  cancel.textContent = '取消'
  cancel.addEventListener('click', () => (dialog.hidden = true))
  dialog.append(cancel)
  page.permit('')
  expect([page.reaches('#publish'), page.reaches('#publish')]).toEqual([true, false])
  dialog.hidden = true
  expect(page.reaches('#publish')).toBe(false)

  dialog.hidden = false
  await userEvent.click(cancel)
  expect(page.intent()).toMatchObject({ nonce: '', withdrawn: nonce })
  expect(page.reaches('#publish')).toBe(true)
  dialog.hidden = false
  expect(page.reaches('#confirm')).toBe(true)
  await userEvent.click(cancel)
  expect(page.reaches('#publish')).toBe(false)
})

test.each([
  ['the first button sends the article', { leaving: { lastStep: 'primary' } }, ''],
  ['the dialog says that it is out', {}, '文章已提交，还可同步到动态'],
  ['the dialog tells of a lost answer', {}, '发布超时，请稍后重试'],
])('leaving a later dialog gives nothing back where %s', async (_case, rules, text) => {
  const page = guardedPage(rules)
  const dialog = element('[role=dialog]')
  dialog.insertAdjacentHTML('beforeend', `<p>${text}</p><button id="cancel">取消</button>`)
  element('#cancel').addEventListener('click', () => dialog.remove())
  page.permit('')
  expect(page.reaches('#publish')).toBe(true)
  await userEvent.click(element('#cancel'))
  expect(page.reaches('#publish')).toBe(false)
})

test.each<[string, Partial<StagedGuard<object>>, boolean]>([
  ['once more, if it only opens one', { leaving: { firstOnlyOpens: true } }, true],
  [
    'once more, but not after a second step',
    { leaving: { firstOnlyOpens: true, lastStep: 'third' } },
    true,
  ],
  ['never again in a preview', { leaving: { firstOnlyOpens: true }, preview: 'form' }, false],
  ['never again otherwise', {}, false],
])('a first click that brought up no dialog passes %s', (_times, rules, passesAgain) => {
  const page = guardedPage(rules)
  const dialog = element('[role=dialog]')
  const now = vi.spyOn(Date, 'now').mockReturnValue(0)
  const passesAt = (time: number) => {
    now.mockReturnValue(time)
    return page.reaches('#publish')
  }
  page.permit('')
  expect([0, 10_000].map(passesAt)).toEqual([true, false])
  dialog.hidden = true
  const passes = [1000, 10_000, 11_000].map(passesAt)
  expect(passes).toEqual([false, passesAgain, false])
  dialog.hidden = false
  expect(page.reaches('#confirm')).toBe(true)
  dialog.hidden = true
  expect(passesAt(20_000)).toBe(false)
})

test.each([
  ['takes each step at once, and again only once that is read', {}, [true, true, true, false]],
  ['is free to open the dialog', { leaving: { firstOnlyOpens: true } }, [true, true, true, true]],
])('in a window that is left to them a person %s', (_what, rules, expected) => {
  const page = guardedPage(rules)
  const now = vi.spyOn(Date, 'now').mockReturnValue(0)
  page.permit(false)
  enterManualMode({ mayBeSent: false })
  const passes = ['#publish', '#other', '#confirm'].map(page.reaches)
  now.mockReturnValue(2000)
  expect([...passes, page.reaches('#publish')]).toEqual(expected)
  expect(page.reaches('#confirm')).toBe(false)
})

test('a blocked click is explained until its reason is gone, and nothing scrolls for a person', async () => {
  const page = guardedPage()
  const notice = () => document.querySelector('#vyr-publishing-review-notice')?.textContent
  const look = () => page['submit-target']({ nonce, probe: true, still: true })
  const scrolling = vi.spyOn(element('#publish'), 'scrollIntoView')
  page.permit(false)
  expect([page.reaches('#publish'), notice()]).toEqual([false, expect.stringContaining('授权')])
  page.permit('')
  expect(notice()).toBeUndefined()
  page.verdict.matches = false
  expect([page.reaches('#publish'), notice()]).toEqual([false, expect.stringContaining('不一致')])
  page.verdict.matches = true
  expect(look().ready).toBe(true)
  await expect.poll(notice, { timeout: 5000 }).toBeUndefined()
  expect(scrolling).not.toHaveBeenCalled()
})
