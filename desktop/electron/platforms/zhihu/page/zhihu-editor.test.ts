import { describe, expect, test } from 'vitest'
import type { ContentSpec } from '../../kit/common-commands.ts'
import { chooseFile, clicksOn, element, marker, showMarkup } from '../../kit/page/testing.ts'
import {
  zhihuContentDiagnosticText,
  zhihuImageDiagnosticText,
  zhihuImageLibraryDiagnosticText,
} from '../zhihu-diagnostic-texts.ts'
import { checkDraft } from './zhihu-content.ts'
import { declareAi } from './zhihu-declaration.ts'
import { fillDraft, inspectEditor } from './zhihu-draft.ts'
import { submitTarget } from './zhihu-guard.ts'
import { confirmImage, offerUploadInput, retryImage } from './zhihu-image-library.ts'
import { isSlotEmptied, selectImageMarker } from './zhihu-image-slot.ts'
import { observeContent, observeImages, observeLibrary } from './zhihu-observations.ts'
import { checkPublicPage } from './zhihu-public.ts'

const KEY = 'b'.repeat(32)
const HINT = '添加图片注释，不超过 140 字（可选）'
const SPEC: ContentSpec = {
  title: '标题',
  text: '甲乙',
  formats: [{ kind: 'link', text: '乙', href: 'https://a.cn/' }],
  images: [{ marker: marker(0) }],
  imageKeys: [KEY],
}

const figure = (caption = HINT, address = `https://pic-private.zhihu.com/v2-${KEY}_b.jpg`) =>
  `<figure contenteditable="false"><img data-loaded="${address}"><figcaption>${caption}</figcaption></figure>`
const CARET = '<img class="ProseMirror-separator" alt="">'
const TEXT = '<p>甲<a href="https://link.zhihu.com/?target=https%3A%2F%2Fa.cn%2F">乙</a></p>'

const showEditor = (body: string, beside = '', title = '标题') =>
  showMarkup(`<textarea placeholder="请输入标题">${title}</textarea>
    <div id="body" contenteditable="true" style="width:300px;min-height:30px">${body}</div>${beside}`)

test('an empty editor is filled, and then never again', () => {
  showEditor('', '', '')
  expect(inspectEditor()).toMatchObject({ ready: true, empty: true })
  expect(fillDraft({ title: '标题', html: '<p>甲</p>' })).toEqual({ filled: true })
  expect(fillDraft({ title: '别的', html: '<p>别的</p>' })).toEqual({ filled: false })
  expect(checkDraft({ title: '标题', text: '甲', formats: [], images: [] }).matches).toBe(true)
})

test('the writing assistant is closed once, but never a dialog that matters', () => {
  showEditor(
    '',
    `<button id="free" aria-label="关闭创作助手">×</button>
    <div role="dialog">上传<button id="serious" aria-label="关闭创作助手">×</button></div>`,
  )
  const clicks = [clicksOn('#free'), clicksOn('#serious')]
  inspectEditor()
  inspectEditor()
  expect(clicks).toEqual([{ count: 1 }, { count: 0 }])
})

test.each([
  ['the article with an empty caption', TEXT + figure(), true],
  [
    'another size of its image',
    TEXT + figure('', `https://pic1.zhimg.com/80/v2-${KEY}.webp`),
    true,
  ],
  ['the caret image of a blank line', `${TEXT}<p><br>${CARET}<br></p>${figure()}`, true],
  ['a written caption', TEXT + figure('图一'), false],
  ['the hint as text', `${TEXT}<p>${HINT}</p>${figure()}`, false],
  ['another image', TEXT + figure(HINT, `https://pic1.zhimg.com/v2-${'c'.repeat(32)}.jpg`), false],
  ['an image of another site', TEXT + figure('', `https://other.example/v2-${KEY}.jpg`), false],
  ['a lost link', `<p>甲乙</p>${figure()}`, false],
])('an editor with %s matches: %s', (_what, body, matches) => {
  showEditor(body, '<button>发布</button>')
  expect(checkDraft(SPEC).matches).toBe(matches)
  expect(submitTarget({ ...SPEC, nonce: '', declareAI: false }).ready).toBe(matches)
})

test.each([
  ['unpinned images', { imageKeys: undefined }, ''],
  ['a missing declaration', { declareAI: true }, ''],
  ['an empty required field', {}, '<input required>'],
])('with %s there is nothing to click', (_what, change, beside) => {
  showEditor(TEXT + figure(), `<button>发布</button>${beside}`)
  expect(submitTarget({ ...SPEC, nonce: '', declareAI: false, ...change })).toMatchObject({
    ready: false,
  })
})

test('the declaration is chosen among look-alikes, and only when asked', () => {
  showEditor(
    '',
    '<p><span>创作声明</span><select><option>不使用 AI<option>AI 配图<option>AI 辅助创作</select></p>',
  )
  expect(declareAi({})).toEqual({ available: true, verified: false })
  expect(declareAi({ write: true })).toEqual({ available: true, verified: true })
})

test('a slot is empty only when exactly its marker went and the caret stayed', () => {
  showEditor(`<p>甲</p><p>${marker(1)}</p><p>${marker(10)}</p>`)
  const { selected, position = { text: '', imageKeys: [] } } = selectImageMarker({
    marker: marker(1),
  })
  const slot = {
    marker: marker(1),
    expectedText: `甲${marker(10)}`,
    expectedImageKeys: [],
    expectedPosition: position,
  }
  expect([selected, isSlotEmptied(slot)]).toEqual([true, false])
  document.execCommand('delete')
  expect(isSlotEmptied(slot)).toBe(true)
  getSelection()?.collapse(element('#body'), 0)
  expect(isSlotEmptied(slot)).toBe(false)
})

describe('the media library', () => {
  const retry = () => retryImage({ ...SPEC, imageKeys: [], retryImageIndex: 0 }).clicked
  const say = (status: string) => (element('#status').textContent = status)

  function handOverFile(): void {
    showEditor(
      TEXT,
      `<div role="dialog"><label>本地图片上传</label><input type="file">
      <p id="status"></p><span>批量重新上传</span><button>插入图片</button></div>`,
    )
    const offer = offerUploadInput({
      openPicker: true,
      uploadId: crypto.randomUUID(),
      openEntry: true,
    })
    expect(offer).toEqual({ inputReady: true })
    chooseFile(element('[data-vyr-image-upload]'))
  }

  test('inserts its one uploaded file once', () => {
    handOverFile()
    const answers = ['上传中', '已上传 1 张', '已上传 1 张'].map(
      (status) => say(status) && confirmImage(),
    )
    expect(answers).toEqual([{ clicked: false }, { clicked: true }, { clicked: false }])
  })

  test.each([
    ['chosen', () => chooseFile(element('input'))],
    ['dropped', () => element('label').dispatchEvent(new Event('drop'))],
  ])('inserts nothing after another file was %s', (_how, interfere) => {
    handOverFile()
    interfere()
    say('已上传 1 张')
    expect(confirmImage()).toEqual({ clicked: false })
  })

  test('retries twice, and takes no old failure for a new one', () => {
    handOverFile()
    for (const retried of [true, true, false]) {
      say('上传中')
      confirmImage()
      say('1 张上传失败')
      expect([confirmImage().reason, retry()]).toEqual(['upload-failed', retried])
      expect(confirmImage().reason).toBe(retried ? undefined : 'upload-failed')
    }
    expect(zhihuImageLibraryDiagnosticText(observeLibrary())).toBe(
      '（图片库：平台报告上传失败，成功/失败=?/1，预览/加载/平台=0/0/0，插入按钮=1/启用，重试按钮=1/启用，本轮入口/同文件=是/是，选择变化=1，已重试=2）',
    )
  })
})

test('failures are explained in counts and fixed words, or not at all', () => {
  showEditor(TEXT + figure())
  expect(zhihuImageDiagnosticText(observeImages())).toBe(
    '（核对状态：标题区 1，正文区 1；图片 1，已加载 1，平台图片 1，来源 zhihu）',
  )
  const seen = observeContent(SPEC)
  expect(zhihuContentDiagnosticText(seen)).toMatch(
    /^（正文诊断：标题区 1，正文区 1，标题一致是；正文一致否，排除提示后一致是，.* \[首提示 FIGCAPTION 精确是\/.*\]）$/u,
  )
  expect(zhihuContentDiagnosticText({ ...seen, bodyCandidates: '正文' })).toBe('')
})

test.each([
  ['the article', 'p/7', '标题！', 1, true],
  ['another draft’s article', 'p/8', '标题', 1, false],
  ['another title', 'p/7', '别的', 1, false],
  ['two copies', 'p/7', '标题', 2, false],
])('a public page with %s matches: %s', (_what, path, title, copies, matches) => {
  const body = `<div class="Post-RichTextContainer"><div class="RichText">${TEXT}</div></div>`
  showMarkup(`<h1 class="Post-Title">${title}</h1>${body.repeat(copies)}`)
  expect(
    checkPublicPage({ ...SPEC, draftId: '7' }, `https://zhuanlan.zhihu.com/${path}`).matches,
  ).toBe(matches)
})
