import { beforeEach, expect, test } from 'vitest'
import type { ContentSpec } from '../../kit/common-commands.ts'
import { fillRichEditor } from '../../../page/editing.ts'
import { clicksOn, element, marker, showMarkup } from '../../kit/page/testing.ts'
import { checkDraft } from './netease-content.ts'
import { chooseCover, readFields } from './netease-cover.ts'
import { declareAi } from './netease-declaration.ts'
import { findEditor } from './netease-fields.ts'
import { submitTarget } from './netease-guard.ts'
import { confirmImage, offerUploadInput, openImageDialog } from './netease-image-dialog.ts'
import { inspectPage } from './netease-inspection.ts'
import { checkPublicPage } from './netease-public.ts'

const IMAGE = 'https://dingyue.ws.126.net/a'
const POST = 'https://www.163.com/dy/article/ABCDEFGH12345678.html'
const SPEC: ContentSpec = {
  title: '标题',
  text: '甲',
  formats: [{ kind: 'bold', text: '甲' }],
  images: [{ marker: marker(0) }],
  imageKeys: [IMAGE],
}
const TEXT = '<div><span style="font-weight:bold">甲</span></div>'
const COVER = '<fieldset><legend>封面</legend><label><input type="radio">自动</label></fieldset>'

const picture = (caption = '点击输入图片描述（最多30字）', address = `${IMAGE}.png.webp?w=1`) =>
  `<div contenteditable="false"><div class="rich-editor-image-container">
    <img data-loaded="${address}"><p class="rich-editor-image-remark">${caption}</p></div></div>`
const showEditor = (body: string, beside = '') =>
  showMarkup(`<input placeholder="请输入标题 (5~64个字)" value="标题"><button>发布</button>${beside}
    <div class="public-DraftEditor-content" contenteditable="true" style="width:300px;min-height:30px">${body}</div>`)
const isOffered = (change: object = {}) =>
  submitTarget({ ...SPEC, nonce: 'n', declareAI: false, ...change }).ready

beforeEach(() => history.replaceState(null, '', '#/article-publish'))

test.each([
  ['nothing', '', { blank: true }],
  [
    'an account under review',
    '<p>您的账号正在审核中，暂不支持发布。</p>',
    { enrollmentRequired: true },
  ],
  [
    'an article that says so',
    '<article><p>账号未上线，暂不支持发布</p></article>',
    { blank: false },
  ],
  ['a challenge', '<div role="alert">操作频繁</div>', { verification: true }],
  ['a known range for the title', '<input placeholder="标题（5～80个字）">', { titleMax: 80 }],
  ['two titles', '<input name="title"><input maxlength="30">', { ambiguous: true }],
])('a page with %s', (_what, markup, state) => {
  showMarkup(markup)
  expect(inspectPage()).toMatchObject({ ready: false, ...state })
})

test('a body in a frame is filled like any other', () => {
  showMarkup('<input placeholder="标题"><iframe id="ueditor_0" width="400" height="200"></iframe>')
  Object.assign((element('iframe') as HTMLIFrameElement).contentDocument ?? {}, {
    designMode: 'on',
  })
  expect(inspectPage()).toMatchObject({ ready: true, empty: true, iframe: true })
  fillRichEditor(findEditor(), { title: '标题', html: '<b>甲</b>' })
  expect(checkDraft({ ...SPEC, images: [], imageKeys: [] }).matches).toBe(true)
})

test.each([
  ['an empty caption', TEXT + picture(), true],
  ['a written caption', TEXT + picture('图一'), false],
  ['another image', TEXT + picture('', `${IMAGE}b.png`), false],
  ['a lost format', `甲${picture()}`, false],
])('an editor with %s matches: %s', (_what, body, matches) => {
  showEditor(body)
  expect([checkDraft(SPEC).matches, isOffered()]).toEqual([matches, matches])
})

test('a marker is found before a paragraph that begins with a digit', () => {
  showEditor(`<div>${marker(0)}</div><div>2024 年</div>`)
  expect(checkDraft(SPEC).markers).toEqual([marker(0)])
})

test('nothing is offered without pinned images, the declaration and the cover, or on another route', () => {
  showEditor(TEXT + picture(), `${COVER}<label><input type="checkbox">包含 AI 创作内容</label>`)
  expect(isOffered()).toBe(false)
  expect(chooseCover({ write: true })).toEqual({ known: true, ready: true, keys: [] })
  expect([isOffered({ imageKeys: undefined }), isOffered({ declareAI: true })]).toEqual([
    false,
    false,
  ])
  declareAi({ write: true })
  expect(isOffered({ declareAI: true })).toBe(true)
  history.replaceState(null, '', '#/content-manage')
  expect(isOffered()).toBe(false)
})

test('two covers are never guessed between, but one inside another is one', () => {
  showMarkup(COVER + COVER)
  expect(readFields()).toMatchObject({ ready: false, cover: { ambiguous: true } })
  showMarkup(`<section>${COVER}</section>`)
  expect(chooseCover({ write: true }).ready).toBe(true)
})

test('the dialog takes one file and inserts it once', () => {
  const request = { marker: marker(0) }
  const offer = { ...request, uploadId: crypto.randomUUID(), openEntry: true }
  showEditor(
    marker(0),
    `<button aria-label="插入图片">图</button><div class="ne-modal picture-adder" hidden>
      <input type="file" accept="image/*"><p id="shown"><img data-loaded="${IMAGE}.png"></p>
      <p class="ne-modal-footer"><button id="insert">确定(1)</button></p></div>`,
  )
  const inserts = clicksOn('#insert')
  expect(openImageDialog(request)).toEqual({ opened: true })
  element('.ne-modal').hidden = false
  expect([offerUploadInput(offer).inputReady, confirmImage(request).confirmed]).toEqual([
    true,
    false,
  ])
  element('#shown').className = 'picture-container'
  expect(offerUploadInput(offer).inputReady).toBe(false)
  expect([confirmImage(request).confirmed, confirmImage(request).confirmed]).toEqual([true, true])
  expect(inserts.count).toBe(1)
})

test.each([
  ['the article', '标题', 1, true],
  ['another title', '别的', 1, false],
  ['two copies', '标题', 2, false],
])('a public page with %s matches: %s', (_what, title, copies, matches) => {
  showMarkup(
    `<h1 class="post_title">${title}</h1>${'<div class="post_body">甲</div>'.repeat(copies)}`,
  )
  expect(checkPublicPage(SPEC, POST)).toMatchObject({ matches, url: POST })
})
