import { expect, test } from 'vitest'
import { element, showMarkup } from '../../../kit/page/testing.ts'
import { FIELDS, finalForm, NONCE } from '../testing.ts'
import { ControlsBinding } from './controls-binding.ts'
import controlCommand from './controls.page.ts'
import { scanFinalForm } from './form-scan.ts'
import guardCommand from './guard.page.ts'
import readForm from './reader.page.ts'
import { showForm } from './testing.ts'

const INPUT = { bindingId: NONCE }
const read = () => scanFinalForm({ inHidden: false }).form
const add = (selector: string, markup: string) => () =>
  element(selector).insertAdjacentHTML('beforeend', markup)

function bind() {
  const binding = new ControlsBinding({ ...INPUT, ...FIELDS })
  return (name: string, input: typeof INPUT = INPUT) => binding.handle(`final-${name}`, input)
}

test('no command answers on another site', () => {
  showForm()
  const answers = [
    readForm(),
    guardCommand('install'),
    controlCommand('final-controls-state', INPUT),
  ]
  for (const answer of answers) expect(answer).toMatchObject({ reason: 'unsupported-origin' })
})

test('the reader answers the whole form, with the topics apart from the two lines', () => {
  showForm()
  expect(JSON.stringify(read())).toBe(JSON.stringify(finalForm()))
})

test.each([
  ['<p>甲<br>乙</p><p></p><p>丙</p>', '甲\n乙\n\n丙'],
  ['甲<span>乙</span><p>丙</p>', '甲乙\n丙'],
  ['<p>甲</p><p></p>', '甲\n'],
  ['<p><a data-topic="春日">#春日</a></p>', ''],
])('the caption %s reads as %j', (caption, text) => {
  showForm({ caption })
  expect(read().caption).toBe(text)
})

test.each([
  ['card-order', () => (element('.img-idx').textContent = '2')],
  ['card-structure', add('.flex-list', '<img>')],
  ['image-structure', () => element('.format-img').remove()],
  ['gallery-clipped', () => (element('.flex-list').style.cssText = 'height:9px;overflow:hidden')],
  ['caption-structure', add('.tiptap p', '<span class="suggestion">#春</span>')],
  ['caption-structure', add('.tiptap p', '<a data-topic="甲" data-user="1">@甲</a>')],
  ['caption-structure', add('.tiptap p', `<a data-topic='{"name":7}'>#甲</a>`)],
  ['ai-structure', () => (element('.d-select-description').textContent = '内容包含营销广告')],
  ['publish-host-ambiguous', () => element('.publish-page').after(element('xhs-publish-btn'))],
])('the reader refuses with %s (%#)', (reason, spoil) => {
  showForm()
  spoil()
  expect(read).toThrow(reason)
})

test('only the untouched suggestion of a form that came after the binding may be replaced', () => {
  showMarkup('')
  const ask = bind()
  expect(ask('controls-state')).toMatchObject({ ready: false, reason: 'final-form-pending' })
  showForm({ title: '建议的标题', caption: '' })
  expect(ask('title-target')).toMatchObject({ ready: true, hitTest: true, action: 'final-title' })
  expect(ask('caption-target')).toMatchObject({ ready: true, action: 'final-caption' })
  expect(bind()('title-target')).toMatchObject({ ready: false, reason: 'title-conflict' })

  element('input').dispatchEvent(new InputEvent('beforeinput'))
  expect(ask('title-target')).toMatchObject({ ready: false, reason: 'title-conflict' })
})

test.each([
  ['already-set', undefined, () => {}],
  ['caption-conflict', '<p>&nbsp;</p>', () => {}],
  ['control-disabled', '', () => element('.publish-page').classList.add('disabled')],
  ['obscured', '', add('.publish-page', '<div style="position:fixed;inset:0"></div>')],
])('the caption is no target: %s', (reason, caption, spoil) => {
  showForm({ caption })
  spoil()
  expect(bind()('caption-target')).toMatchObject({ ready: false, reason })
})

test('a form in the making is waited for, but a control that was made anew ends the binding', () => {
  showForm()
  const ask = bind()
  add('.img-list', '<div class="img-list-footer"><i class="footer-btn">…</i></div>')()
  expect(ask('controls-state')).toMatchObject({ reason: 'gallery-expand-unconfirmed' })
  element('.footer-btn').textContent = '展开所有图片'
  add('.img-container', '<div class="mask failed"></div>')()
  expect(ask('controls-state')).toMatchObject({ ready: true, expanded: false, failedCount: 1 })

  const title = element('input')
  title.replaceWith(title.cloneNode())
  expect(ask('controls-state')).toMatchObject({ reason: 'final-root-changed' })
  element('input').replaceWith(title)
  expect(ask('controls-state')).toMatchObject({ reason: 'final-root-changed' })
})

test('a call for another note breaks the binding for good', () => {
  showForm()
  const ask = bind()
  ask('controls-state', { bindingId: 'other' })
  expect(ask('controls-state')).toMatchObject({ ready: false, reason: 'binding-mismatch' })
})
