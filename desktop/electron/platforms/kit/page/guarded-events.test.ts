import { expect, onTestFinished, test, vi } from 'vitest'
import enterManualMode from '../../../publishing/window/page/enter-manual-mode.page.ts'
import { blockEvent } from '../../../publishing/window/page/hold-click.ts'
import { hostMarks } from '../../../publishing/window/page/host-marks.ts'
import { guardEvents } from './guarded-events.ts'
import { clicksOn, element, showMarkup } from './testing.ts'

/** What the guard lets through at these times, in seconds. Nothing passes as long as the run lasts. */
function guardedPage({ hasPassed = false, warning = '' } = {}) {
  showMarkup('<form><button>发布</button></form><button id="save">存草稿</button>')
  const now = vi.spyOn(Date, 'now')
  onTestFinished(() => now.mockRestore())
  const page = { warning }
  guardEvents({
    types: ['click', 'submit'],
    judge: blockEvent,
    publishes: ({ target }) => target === element('form button'),
    hasPassed: () => hasPassed,
    warning: () => page.warning || undefined,
  })
  const passesAt = (seconds: number, selector = 'form button') => {
    now.mockReturnValue(seconds * 1000)
    const clicks = clicksOn(selector)
    element(selector).click()
    return clicks.count === 1
  }
  return { page, passesAt }
}

element('body').addEventListener('submit', (event) => event.preventDefault())
const notice = () => document.querySelector('#vyr-publishing-review-notice')?.textContent ?? ''

test.each([
  ['that was sent before', {}, true, [false, false, false, true, true]],
  [
    'that was sent, as only the page knows',
    { hasPassed: true },
    false,
    [false, false, false, true, true],
  ],
  ['that nobody has sent', {}, false, [true, true, true, true, true]],
])('whoever is left with a post %s', (_what, given, mayBeSent, expected) => {
  const { passesAt } = guardedPage(given)
  expect(passesAt(0)).toBe(false)
  enterManualMode({ mayBeSent })
  expect(passesAt(0, '#save')).toBe(true)
  // Who clicks on and on hasn't read it.
  expect([1, 2, 6, 11, 12].map((seconds) => passesAt(seconds))).toEqual(expected)
  expect(notice()).toBe('')
})

test('each warning is told by itself, and goes with its reason', () => {
  const { page, passesAt } = guardedPage({ warning: '会通知全部粉丝' })
  enterManualMode({ mayBeSent: true })
  expect([passesAt(0), notice()]).toEqual([false, '会通知全部粉丝'])
  page.warning = ''
  expect([passesAt(10), notice()]).toEqual([false, expect.stringContaining('可能已经收到')])
  page.warning = '会通知全部粉丝'
  expect(passesAt(20)).toBe(true)
})

test('the assistance’s own click passes during the run, whatever passed before', () => {
  const { passesAt } = guardedPage({ hasPassed: true })
  hostMarks().__vyrPublishingManualMode = true
  expect(passesAt(0)).toBe(true)
})
