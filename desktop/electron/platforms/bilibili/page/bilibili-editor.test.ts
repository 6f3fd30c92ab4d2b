import { expect, test } from 'vitest'
import { element, marker, showMarkup } from '../../kit/page/testing.ts'
import { fillDraft, readDraft } from '../../kit/staged/page/staged-draft.ts'
import { answerImageCommand } from '../../kit/staged/page/upload-picker.ts'
import { BILIBILI_DRAFT } from './bilibili-fields.ts'
import { BILIBILI_GUARD } from './bilibili-guard.ts'
import { imageKey, noteUploads } from './bilibili-image-keys.ts'
import { watchForAnswers } from '../../kit/page/click-answer.ts'
import { findBilibiliProblem, findReachedQuota } from './bilibili-notices.ts'
import { BILIBILI_PICKER } from './bilibili-picker.ts'
import { readTopics } from './bilibili-topics.ts'

const ASSET = `i0.hdslb.com/bfs/new_dyn/${'a'.repeat(32)}.png`
const LOCAL = 'data:,picture'
const LARGE = `data:,${'picture'.repeat(1000)}`
const row = { index: 0, ready: true, source: LOCAL, url: `http://${ASSET}` }

test.each([
  ['its upload', LOCAL, [row], `https://${ASSET}`],
  ['its upload, however large it is', LARGE, [{ ...row, source: LARGE }], `https://${ASSET}`],
  ['nothing by a model of another picture', LOCAL, [{ ...row, source: 'data:,other' }], ''],
  ['nothing by a model of another large one', LARGE, [{ ...row, source: `${LARGE}2` }], ''],
  ['nothing by a model of more images', LOCAL, [row, { ...row, index: 1 }], ''],
  ['nothing by a foreign http address', LOCAL, [{ ...row, url: 'http://a.cn/a.png' }], ''],
  ['the whole picture for a smaller one', `https://${ASSET}@800w.webp`, [], `https://${ASSET}`],
  ['a crop of its own', `https://${ASSET}@8w_4h_1c.webp`, [], `https://${ASSET}@8w_4h_1c.webp`],
])('an image is named %s', (_case, source, images, key) => {
  const local = source.startsWith('data:') ? source : LOCAL
  showMarkup(`<div class="eva3-editor" contenteditable="true"><div class="eva3-enhanced-image-wrapper">
    <img class="eva3-image-content" src="${local}" data-loaded="${source}"></div></div>`)
  noteUploads({ images })
  expect(imageKey(element('img') as HTMLImageElement)).toBe(key)
})

test("the image by which the editor places its caret is none of the article's", () => {
  showMarkup(`<textarea placeholder="标题">题</textarea>
    <div contenteditable="true"><p>文<img class="ProseMirror-separator" alt=""><br></p></div>`)
  const draft = readDraft(BILIBILI_DRAFT, { title: '题', text: '文' })
  expect(draft).toMatchObject({ matches: true, pending: false })
})

test.each([
  ['between blocks', '<p>一</p>\n<h2>二</h2>\n<p>三</p>', '<p>一</p><h2>二</h2><p>三</p>'],
  [
    'inside and around blocks',
    '\n<p>\n  one\n  two<br>\n  三\n</p>\n<p>四</p>\n',
    '<p>one two<br>三</p><p>四</p>',
  ],
  ['but for those of code', '<p>一</p>\n<pre>a\n  b</pre>', '<p>一</p><pre>a\n  b</pre>'],
])("the source's line breaks make no lines: %s", async (_where, html, written) => {
  showMarkup(`<textarea placeholder="标题"></textarea>
    <div contenteditable="true" style="white-space: pre-wrap"><p><br></p></div>`)
  await fillDraft(BILIBILI_DRAFT, { title: '题', html })
  expect(element('[contenteditable]').innerHTML).toBe(written)
})

test('a marker is deleted only once the editor could hear that it is selected', async () => {
  showMarkup(`<eva3-toolbar-image>图片</eva3-toolbar-image><textarea placeholder="标题">题</textarea>
    <div contenteditable="true"><p>${marker(0)}</p><p>文</p></div>`)
  const heard: string[] = []
  const body = element('[contenteditable]')
  body.addEventListener('input', () => heard.push('deletion'))
  setTimeout(() => heard.push('selection'))
  await answerImageCommand(BILIBILI_PICKER, { purpose: 'body', marker: marker(0) })
  expect(heard).toEqual(['selection', 'deletion'])
})

test.each([
  ['发布失败：已达到当日投稿上限，只能保存草稿', 'DAILY_QUOTA_EXCEEDED'],
  ['-352', 'VERIFICATION_REJECTED'],
  ['失败：操作频繁', 'VERIFICATION_REQUIRED'],
  ['标题不能为空', 'PLATFORM_REJECTED'],
  ['草稿已保存', undefined],
])('a toast that says %s after the click is the problem %s', (text, code) => {
  showMarkup(
    '<div contenteditable="true"><p role="alert">违规</p></div><p role="alert">限制推荐</p>',
  )
  let intent = {}
  watchForAnswers('标题', () => intent)
  const toast = () => element('.vui_toast')
  const say = () =>
    document.body.insertAdjacentHTML('beforeend', `<div class="vui_toast">${text}</div>`)
  say()
  expect(findBilibiliProblem()).toBe(findReachedQuota() ?? null)
  toast().remove()
  intent = {}
  document.body.click()
  say()
  expect(findBilibiliProblem()?.code).toBe(code)
})

test.each([
  [1, ['旅行'], true, 'picker-dom-unobserved'],
  [0, ['旅行'], false, 'topic-button-missing'],
  [0, [], true, 'topic-control-missing'],
  [2, ['旅行'], false, 'ambiguous-topic-button'],
  [1, ['#'], false, 'invalid-topics'],
])('%i entries for the topics %j are ready: %s', (entries, topics, ready, reason) => {
  showMarkup('<button class="vui_button topic-button">添加话题</button>'.repeat(entries))
  expect(readTopics({ topics })).toMatchObject({ ready, topics: { reason } })
})

test.each([false, true])('the guard misses cover and declaration where they are due: %s', (due) => {
  showMarkup(`<textarea placeholder="标题">题</textarea><div contenteditable="true">文</div>
    <label><input type="checkbox">内容由AI生成</label>`)
  const article = { title: '题', text: '文', images: [] }
  const permission = { nonce: 'run', allowConfirm: true, declareAI: due, requireCover: due }
  expect(BILIBILI_GUARD.judge({ ...article, ...permission })).toEqual({
    matches: true,
    coverReady: !due,
    aiReady: !due,
  })
})
