import { expect, onTestFinished, test, vi } from 'vitest'
import enterManualMode from '../../../publishing/window/page/enter-manual-mode.page.ts'
import { blockEvent } from '../../../publishing/window/page/hold-click.ts'
import { hostMarks } from '../../../publishing/window/page/host-marks.ts'
import { guardEvents } from './guarded-events.ts'
import { clicksOn, element, showMarkup } from './testing.ts'

/** What the guard lets through at these times, in seconds. Nothing passes as long as the run lasts. */
function guardedPage({ hasPassed = false, warning = '' } = {}) {
  showMarkup(`<form><button data-step="editor:发布" id="a">发布</button></form>
    <button data-step="dialog:发布" id="b">发布</button>
    <button data-step="" id="o">发布</button>
    <p>发布失败<button id="r">重试</button></p><p>上传失败<button id="u">重试</button></p>`)
  const now = vi.spyOn(Date, 'now')
  // A real event is heard a little late, and on a busy machine too late for these times.
  vi.spyOn(performance, 'now').mockReturnValue(0)
  vi.spyOn(Event.prototype, 'timeStamp', 'get').mockImplementation(() => -page.heardLateMs)
  onTestFinished(() => void vi.restoreAllMocks())
  const page = { warning, heardLateMs: 0 }
  guardEvents({
    types: ['mousedown', 'click', 'submit'],
    judge: blockEvent,
    stepOf: ({ target }) => (target as HTMLElement).dataset.step,
    hasPassed: () => hasPassed,
    warning: () => page.warning || undefined,
  })
  const passesAt = (seconds: number, selector = '#a') => {
    now.mockReturnValue(seconds * 1000)
    const clicks = clicksOn(selector)
    const pressed = new MouseEvent('mousedown', { bubbles: true, cancelable: true })
    element(selector).dispatchEvent(pressed)
    element(selector).click()
    return clicks.count === 1
  }
  return { page, passesAt }
}

element('body').addEventListener('submit', (event) => event.preventDefault())
const notice = () => document.querySelector('#vyr-publishing-review-notice')?.textContent ?? ''

/** "a1.2-!" is a click on #a after 1.2 s that doesn't pass (+ does), with words standing there after it. */
test.each([
  ['an ordinary way has no hold, though each click is doubled', {}, 'a0+ a0.2- b2+ b2.2-'],
  ['whoever clicks on and on hasn’t read it', {}, 'a0+ a1.2-! a2.4-! a7.3-! a12.4+ a12.6-'],
  ['a double click isn’t on and on', {}, 'a0+ a2-! a2.5-! a7.1+'],
  [
    'a second try is held once, and a third again',
    {},
    'a0+ b1+ a9-! a14.1+ b15+ a20-! a25.1+ b26+',
  ],
  ['what was read before a step passed says nothing of it', {}, 'a0+ a2-! a7.1+ b8+ b10-! b15.1+'],
  ['words stay when another step passes', {}, 'a0+ a2-! b3+! a7.1+'],
  [
    'a way on which the run may have sent it begins with the words',
    { sent: true },
    'a0-! a5.1+ b6+',
  ],
  ['who only opens the dialog is free', { sent: true }, 'o0+ o0.1+ o2+ b3-! o4+! b8.1+ o9+'],
  [
    'the platform’s second attempt is the last step once more',
    {},
    'a0+ r2-! r7.1+ a8.5-! u9+! u9.1+!',
  ],
  ['also if the run took that', { sent: true }, 'r0-! r5.1+ a6.5-! a11.6+'],
])('%s', (_rule, { sent = false }: { sent?: boolean }, play) => {
  const { passesAt } = guardedPage()
  enterManualMode({ mayBeSent: sent })
  const outcomes = play.split(' ').map((click) => {
    const [, id, seconds] = /^(\w)([\d.]+)/u.exec(click) ?? []
    const passes = passesAt(Number(seconds), `#${id}`)
    return `${id}${seconds}${passes ? '+' : '-'}${notice() && '!'}`
  })
  expect(outcomes.join(' ')).toBe(play)
})

test('what the page hears late was clicked in time', () => {
  const { page, passesAt } = guardedPage()
  enterManualMode({ mayBeSent: false })
  expect(passesAt(0)).toBe(true)
  page.heardLateMs = 3000
  expect([passesAt(3.2), notice()]).toEqual([false, ''])
  // The words stood there for 4 seconds, and then the page was busy.
  expect([4.2, 11.2, 19.4].map((seconds) => passesAt(seconds))).toEqual([false, false, true])
})

test('during the run nothing of this counts, and its own notice goes with it', () => {
  const { passesAt } = guardedPage({ hasPassed: true })
  expect(passesAt(0)).toBe(false)
  enterManualMode({ mayBeSent: false })
  expect([notice(), passesAt(1, '#u'), passesAt(1)]).toEqual(['', true, false])
})

test('each warning is told by itself, and goes with its reason', () => {
  const { page, passesAt } = guardedPage({ warning: '会通知全部粉丝' })
  enterManualMode({ mayBeSent: true })
  expect([passesAt(0), notice()]).toEqual([false, '会通知全部粉丝'])
  page.warning = ''
  expect([passesAt(10), notice()]).toEqual([false, expect.stringContaining('再次点击会重复发布')])
  page.warning = '会通知全部粉丝'
  expect(passesAt(20)).toBe(true)
})

test('the assistance’s own click passes during the run, whatever passed before', () => {
  const { passesAt } = guardedPage({ hasPassed: true })
  hostMarks().__vyrPublishingManualMode = true
  expect(passesAt(0)).toBe(true)
})
