/*
 * Pins down how articles are read from replies and checked before they are sent. One complete
 * record must survive unchanged, a nearly empty one must be filled with defaults, and single
 * broken members must give their own messages.
 */
import { expect, test } from 'vitest'
import {
  checkArticleEdit,
  checkManualArticle,
  parseArticleList,
  parseArticleRecord,
} from './article.ts'

/**
 * Every member of `ArticleRecord` is set to a valid value, so strict equality reveals one that the
 * parser drops or alters.
 */
const article = {
  id: 'a1',
  title: '护嗓糖怎么选',
  content: '<p>正文</p>',
  status: 'done',
  planName: '三月',
  createdAt: '2026-03-01',
  updatedAt: '2026-03-02',
  keywordId: 'w1',
  keyword: '护嗓糖',
  questionId: '',
  sourceUrl: '',
  via: 'llm',
  generationId: 'g1',
  source: 'quick',
  clientConfirmed: true,
  websitePublished: false,
  questionIds: ['q1'],
  templateIds: [],
  imageUrls: ['/uploads/1.png'],
  imageRefs: [{ assetId: 'i1', url: '/uploads/1.png' }],
  platformStyle: 'zhihu',
}

test('an article comes through whole, alone and in a list', () => {
  expect(parseArticleRecord(article)).toStrictEqual(article)
  expect(parseArticleList([article])).toStrictEqual([article])
  expect(parseArticleList({ items: [article] })).toStrictEqual([article])
})

// The empty `source` gives way to `sourceType`, and a null style counts as none.
test('an article may lack everything but its identifier', () => {
  expect(
    parseArticleRecord({ id: 'a1', source: '', sourceType: 'manual', platformStyle: null }),
  ).toMatchObject({ title: '', source: 'manual', clientConfirmed: false, platformStyle: '' })
})

test.each([
  ['生文数据格式无效', null],
  ['文章标识须为 1～200 个字符', { ...article, id: '' }],
  ['文章指令最多 20 项', { ...article, templateIds: 't1' }],
  ['文章素材关联无效', { ...article, imageRefs: {} }],
  ['素材地址格式无效', { ...article, imageRefs: [{ assetId: 'i1' }] }],
  ['文章素材关联不完整', { ...article, imageRefs: [{ assetId: ' ', url: '/uploads/1.png' }] }],
  ['投稿平台风格无效', { ...article, platformStyle: 'weibo' }],
])('%s', (message, reply) => {
  // A `templateIds` that isn't a list gets the message about too many entries, because one check
  // covers both.
  expect(() => parseArticleRecord(reply)).toThrow(message)
})

test('an edit names the version that it started from', () => {
  const manual = { title: '标题', content: '第一行\n第二行' }
  // The title is trimmed, while the line break inside the content stays.
  expect(checkManualArticle({ title: ' 标题 ', content: manual.content })).toStrictEqual(manual)
  expect(() => checkArticleEdit(manual)).toThrow('缺少文章版本，请重新打开编辑')
  const edit = { ...manual, expectedUpdatedAt: '2026-03-02' }
  expect(checkArticleEdit(edit)).toStrictEqual(edit)
  // A title must be a single line, though the message speaks only of its length.
  expect(() => checkArticleEdit({ ...edit, title: '第一行\n第二行' })).toThrow(
    '文章标题须为 1～200 个字符',
  )
})
