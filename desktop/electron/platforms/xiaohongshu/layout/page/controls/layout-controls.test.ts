/*
 * Runs the page function against a small document and checks which control it grants, and which
 * refusals can be retried and which stay. The helpers build on each other: a source draft, then an
 * acknowledged start with the layout shown, then an open cover tab with hand-made choices and
 * switches. Tests change the page between two commands. Where a refusal should be lasting, they
 * ask a second, different command and expect the same reason again.
 */
import { expect, test } from 'vitest'
import { BINDING_ID, LAYOUT, OTHER_ID, SOURCE_EDITOR, TestPage } from '../testing.ts'
import controls from './layout-controls.page.ts?page'

/**
 * Put into the body to lie over the controls, so that a target is found but can't be hit.
 */
const VEIL = '<div class="veil"></div>'
/**
 * `picture` is an extra class on the image part; `activated` makes the choice the selected one.
 */
const choice = (name: string, picture = '') =>
  `<div class="cover-item"><div class="cover-image-new ${picture}"></div><div class="cover-name">${name}</div></div>`
/**
 * The checkbox says `value="true"` in both states, so a reader that went by the value would take
 * each switch for on.
 */
const toggle = (label: string, isOn: boolean) =>
  `<div class="input-item"><div class="label">${label}</div><div class="value"><div class="d-switch">
    <span class="d-switch-simulator ${isOn ? 'checked' : 'unchecked'}"></span>
    <input type="checkbox" value="true" hidden ${isOn ? 'checked' : ''}>
  </div></div></div>`

/**
 * Returns the page, a shorthand for its commands and whatever the bound draft offers for
 * tampering. `ask` adds the prefix and the binding id, which `input` may override.
 */
function atSource() {
  const page = new TestPage(controls, SOURCE_EDITOR)
  const ask = (name: string, input = {}) =>
    page.run(`layout-${name}`, { bindingId: BINDING_ID, ...input })
  return { page, ask, ...page.bindDraft() }
}

/**
 * Goes through begin, target and acknowledgement in the order the binding demands, then swaps the
 * editor for the layout.
 */
function atLayout() {
  const road = atSource()
  road.ask('begin', { title: '标题' })
  road.ask('start-target')
  road.ask('started')
  road.page.show(LAYOUT)
  return road
}

type Road = ReturnType<typeof atSource>

/**
 * By default everything is set as Next requires: no picture is selected and all three switches are
 * off.
 */
function atCover({ authorIsOn = false, choices = choice('无图封面', 'activated') } = {}): Road {
  const road = atLayout()
  // This look pins the scene while the template list is there; replacing the panel's content below
  // takes that list away.
  road.ask('controls-state')
  // Toggling the class on each tab moves `active` from the template tab to the cover tab.
  for (const tab of road.page.find('.tabs').children) tab.classList.toggle('active')
  const switches = toggle('作者', authorIsOn) + toggle('字数和时长', false) + toggle('摘要', false)
  road.page.find('.tab-panel').innerHTML =
    `<div class="cover-setting cover-setting-new">${choices}${switches}</div>`
  return road
}

test('a refused begin binds nothing, and the start is granted until it has been acknowledged', () => {
  const { page, ask } = atSource()
  // The title doesn't match the draft, so no slot is left behind and the next command finds
  // nothing begun.
  expect(ask('begin', { title: '别的' }).reason).toBe('source-unconfirmed')
  expect(ask('start-target').reason).toBe('layout-not-begun')
  expect(ask('begin', { title: '标题' })).toMatchObject({ ready: true, phase: 'source' })
  expect(ask('begin', { title: '标题' }).reason).toBe('begin-consumed')
  // No start button has been resolved yet. The refusal is transient, which is why the same binding
  // goes on below.
  expect(ask('started').reason).toBe('start-consumed')
  const { x, y, width, height } = page.find('button').getBoundingClientRect()
  const target = { action: 'layout-start', step: 'layout-start', target: { x, y, width, height } }
  expect(ask('start-target')).toEqual({ ready: true, hitTest: true, ...target })
  expect(ask('started')).toEqual({ ready: true, phase: 'source', started: true })
  expect(ask('start-target').reason).toBe('start-consumed')
  // The start is acknowledged but the layout hasn't been shown, so the missing root is pending.
  expect(ask('controls-state').reason).toBe('layout-pending')
})

test.each<[string, (road: Road) => unknown, string]>([
  ['a changed paragraph', ({ page }) => page.add('p:last-child', '丙'), 'source-changed'],
  ['a dropped image', ({ page }) => page.find('img').remove(), 'source-changed'],
  ['another start button', ({ page }) => page.remount('button'), 'start-control-changed'],
  ['an opened guard', ({ review }) => (review.expected.allowConfirm = true), 'guard-changed'],
  [
    'a publish click that has passed',
    ({ review }) => Object.assign(review, { submitted: { nonce: 'n' } }),
    'guard-changed',
  ],
  ['another key in the store', ({ entry }) => (entry.key += 'x'), 'source-binding-changed'],
  ['another binding', ({ ask }) => ask('started', { bindingId: OTHER_ID }), 'binding-mismatch'],
])('after %s the layout never starts', (_name, change, reason) => {
  const road = atSource()
  road.ask('begin', { title: '标题' })
  road.ask('start-target')
  change(road)
  // The second answer comes from the latch: `started` would otherwise have succeeded after the
  // first target.
  expect([road.ask('start-target').reason, road.ask('started').reason]).toEqual([reason, reason])
})

test('what is missing is pending before the first whole scene, and a change after it', () => {
  const { page, ask } = atLayout()
  const panel = page.find('.setting-panel')
  // Removed before any look at the layout, so nothing has been pinned and its absence may be
  // retried.
  panel.remove()
  expect(ask('controls-state').reason).toBe('layout-pending')
  page.find('.setting-container').append(panel)
  expect(ask('controls-state')).toMatchObject({ phase: 'layout', coverPanelVisible: false })
  // The same removal after a whole scene is a change, and gets the lasting reason.
  panel.remove()
  expect(ask('controls-state').reason).toBe('layout-structure')
})

test('the editor may be mounted anew once, and only after the template was granted', () => {
  const unasked = atLayout()
  unasked.ask('controls-state')
  // No template card has been granted here, so even the first new wrapper is refused.
  unasked.page.remount('.editor-wrapper')
  expect(unasked.ask('controls-state').reason).toBe('layout-root-changed')

  const { page, ask } = atLayout()
  const selectOther = () => {
    for (const card of page.find('.template-list').children) card.classList.toggle('selected')
  }
  // Moves the selection to the other card, which makes the template step necessary.
  selectOther()
  expect(ask('controls-state')).toMatchObject({ templateSelectionRequired: true })
  expect(ask('template-select-target').action).toBe('layout-template-select')
  selectOther()
  page.remount('.editor-wrapper')
  // The new wrapper is accepted and the plain template is selected, so the card needs no click.
  expect(ask('template-select-target').reason).toBe('already-set')
  // The one permitted replacement is used up by now.
  page.remount('.editor-wrapper')
  expect(ask('controls-state').reason).toBe('layout-root-changed')
})

test('a selected template counts also where its list is only hidden', () => {
  const { page, ask } = atCover()
  // The card can't be seen, so this holds the scene to finding its title by the hidden text as
  // well.
  page.add(
    '.setting-panel',
    `<div style="visibility:hidden" class="template-card selected"><div class="template-title">优雅几何</div></div>`,
  )
  expect(ask('controls-state')).toMatchObject({ ready: true, coverPanelVisible: true })
})

test('only a switch that is on is offered, and a veil over it breaks nothing', () => {
  const { page, ask } = atCover({ authorIsOn: true })
  expect(ask('summary-off-target')).toMatchObject({ ready: false, reason: 'already-set' })
  page.add('body', VEIL)
  // Being covered is transient for a switch; the same request succeeds once the veil is gone. For
  // Next it would be final.
  expect(ask('author-off-target').reason).toBe('obscured')
  page.find('.veil').remove()
  expect(ask('author-off-target').action).toBe('layout-author-off')
  // The author switch was granted but never clicked, so it is still on and one required flag is
  // false.
  expect(ask('next-target').reason).toBe('next-settings-unconfirmed')
})

test('an unfinished list of covers is pending, unless it holds a duplicate', () => {
  // An item without name and image, as a list still being drawn might show it.
  const unfinished = '<div class="cover-item"></div>'
  expect(atCover({ choices: unfinished }).ask('controls-state')).toEqual({
    ready: false,
    reason: 'controls-pending',
    pendingDetail: 'cover-choice-parts-missing',
  })
  // The unfinished item alone would be pending, but the two equal names after it are refused
  // first.
  const twice = atCover({ choices: unfinished + choice('无图封面').repeat(2) })
  expect(twice.ask('controls-state').reason).toBe('cover-choice-unconfirmed')
})

test.each<[string, (road: Road) => unknown, string]>([
  ['a veil', ({ page }) => page.add('body', VEIL), 'obscured'],
  [
    'a disabled footer',
    ({ page }) => page.find('.footer-new').classList.add('disabled'),
    'control-disabled',
  ],
  [
    'a switch that contradicts itself',
    ({ page }) => page.find('input').click(),
    'switch-state-unconfirmed',
  ],
  [
    'a cover more',
    ({ page }) => page.add('.cover-setting', choice('有图封面')),
    'cover-choice-unconfirmed',
  ],
  [
    'a button made anew',
    ({ page, ask }) => [ask('next-target'), page.remount('.submit')],
    'next-control-changed',
  ],
  ['an acknowledgement out of turn', ({ ask }) => ask('next-started'), 'next-not-prepared'],
])('after %s Next is refused for good', (_name, change, reason) => {
  const road = atCover()
  // Settles the panel with one choice. Without this look the target would stop at `next-not-ready`
  // before reaching the changes under test.
  road.ask('controls-state')
  change(road)
  // Asking for the state as well shows that Next's refusal has ended the whole binding, even for a
  // reason that is transient elsewhere.
  expect([road.ask('next-target').reason, road.ask('controls-state').reason]).toEqual([
    reason,
    reason,
  ])
})

test('Next is granted for one generation', () => {
  const { page, ask } = atCover()
  ask('controls-state')
  expect(ask('next-target').action).toBe('layout-next')
  const finalizing = { ready: true, phase: 'finalizing', nextStarted: true }
  expect(ask('next-started')).toEqual(finalizing)
  expect(ask('next-target').reason).toBe('next-consumed')
  // The page is emptied, yet the finalizing state is still answered, because it no longer depends
  // on the scene.
  page.show('')
  expect(ask('controls-state')).toEqual(finalizing)
})
