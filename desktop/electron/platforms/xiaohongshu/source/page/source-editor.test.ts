import { Editor } from '@tiptap/core'
import StarterKit from '@tiptap/starter-kit'
import { expect, test } from 'vitest'
import { clicksOn, element, marker, showMarkup } from '../../../kit/page/testing.ts'
import { findReviewState } from '../../shared/page/source-slots.ts'
import { checkDraft, fillDraft } from './editor-draft.ts'
import { inspectEditor } from './editor-opening.ts'
import { checkPublicNote } from './public-note.ts'
import { installSourceGuard, submitTarget } from './review-guard.ts'

const SPEC = { title: '标题', text: '正文', images: [], imageKeys: [] }
const NOTE = `https://www.xiaohongshu.com/explore/${'a'.repeat(24)}`

const editor = (title = '', body = '') =>
  `<input placeholder="输入标题" value="${title}">
   <div contenteditable="true" style="min-height:40px">${body}</div>`

test('an empty editor is filled, and one that holds anything is left alone', () => {
  showMarkup(editor('', '<img>'))
  expect(fillDraft({ title: '标题', html: '<p>正文</p>' })).toMatchObject({ reason: 'not-empty' })
  showMarkup(editor())
  expect(fillDraft({ title: '标题', html: '<p>正文</p>' })).toEqual({ filled: true })
  expect(checkDraft(SPEC)).toMatchObject({ matches: true })
  expect(checkDraft({ ...SPEC, title: '别的' })).toMatchObject({ matches: false })
})

test("the platform's own editor takes signs as they are, and no line break of the source", () => {
  showMarkup('<input placeholder="输入标题"><div id="body"></div>')
  const editorProps = { attributes: { style: 'min-height:40px' } }
  const body = new Editor({ element: element('#body'), extensions: [StarterKit], editorProps })
  const html = '<p>\n  柜内留出\n  60 * 40 * 20 厘米。\n</p>\n<h2>滤芯</h2>\n<p>半年一换</p>\n'
  expect(fillDraft({ title: '标题', html })).toEqual({ filled: true })
  expect(body.getHTML()).toBe('<p>柜内留出 60 * 40 * 20 厘米。</p><h2>滤芯</h2><p>半年一换</p>')
  body.destroy()
})

test.each([
  ['nothing', editor(), true],
  ['a title', editor('旧稿'), false],
  ['a text', editor('', '旧稿'), false],
  ['an image', editor('', '<img>'), false],
])('whether an editor with %s is empty', (_case, markup, empty) => {
  showMarkup(markup)
  expect(inspectEditor()).toMatchObject({ ready: true, empty })
})

test('marker 1 is not found inside marker 10', () => {
  showMarkup(editor('标题', `<p>正文</p><p>${marker(10)}</p>`))
  const images = [{ marker: marker(1) }, { marker: marker(10) }]
  expect(checkDraft({ ...SPEC, images })).toMatchObject({ matches: false, markers: [marker(10)] })
})

test.each([
  ['试试创作助手', 1],
  ['是否保存草稿', 0],
])('a guide that says "%s" is closed %i times', (text, count) => {
  showMarkup(`<div role="dialog">${text}<button aria-label="关闭创作助手引导">×</button></div>`)
  const clicks = clicksOn('button')
  inspectEditor()
  inspectEditor()
  expect(clicks.count).toBe(count)
})

test.each([
  ['the note', '<h1>标题</h1><article><div>正文</div></article>', true],
  ['another title', '<h1>别的</h1><article>正文</article>', false],
  ['another text', '<h1>标题</h1><article>别的</article>', false],
  ['two copies', '<h1>标题</h1><article>正文</article><article>正文</article>', false],
])('a public page with %s', (_case, markup, matches) => {
  showMarkup(markup)
  expect(checkPublicNote(SPEC, `${NOTE}/`)).toMatchObject({ matches, url: NOTE })
})

// Last, and in one piece: a guard's listener stays on the document.
test('a publish click passes once, for the declared and unchanged draft of this run', () => {
  showMarkup(`${editor('标题', '正文')}<button>发布</button>
    <label><input type="checkbox">笔记含AI合成内容</label>`)
  const expected = { ...SPEC, nonce: 'n', declareAI: true, singleUse: true }
  const clicks = clicksOn('button')
  const expectRefused = (notice: string) => {
    const before = clicks.count
    element('button').click()
    expect(clicks.count).toBe(before)
    expect(element('#vyr-publishing-review-notice').textContent).toContain(notice)
  }

  installSourceGuard({ ...expected, allowConfirm: false })
  expectRefused('正在填写')
  expect(installSourceGuard({ ...expected, nonce: 'other', allowConfirm: true })).toEqual({
    installed: false,
  })
  installSourceGuard({ ...expected, allowConfirm: true })
  expectRefused('AI 创作声明')
  element('label').click()
  element('[contenteditable]').append('！')
  expectRefused('不一致')
  expect(submitTarget(expected)).toEqual({ ready: false, reason: 'fields' })
  element('[contenteditable]').lastChild?.remove()

  expect(submitTarget(expected)).toMatchObject({ ready: true, step: 'publish' })
  expect(submitTarget({ ...expected, blockedSteps: ['publish'] })).toMatchObject({ ready: false })
  element('button').click()
  expect(clicks.count).toBe(1)
  expectRefused('不一致')
  installSourceGuard({ ...expected, allowConfirm: false })
  expect(findReviewState()?.submitted).toEqual({ nonce: 'n' })
})
