/*
 * Checks the readers of knowledge: full items, the shorter forms for lists, and texts extracted
 * from elsewhere. The cases show which members have defaults, what gets trimmed, and which message
 * each kind of bad input leads to.
 */
import { expect, test } from 'vitest'
import {
  checkKnowledgeItem,
  parseKnowledgeExtract,
  parseKnowledgeItem,
  parseKnowledgeOptions,
  parseKnowledgeSummaries,
} from './knowledge.ts'

const item = {
  title: '产品介绍',
  content: '第一行\n第二行',
  source: 'https://brand.example/about',
  category: 'product',
  imageUrls: ['/uploads/1.png'],
  albumCategoryIds: ['c1'],
  relatedKeywords: ['护嗓糖'],
}
/**
 * The empty `updatedAt` is deliberate input: a time may be empty, while an ID may not.
 */
const record = { ...item, id: 'k1', createdAt: '2026-03-01', updatedAt: '' }

test('an item comes through whole; only its title is a must', () => {
  expect(parseKnowledgeItem(record)).toStrictEqual(record)
  expect(checkKnowledgeItem({ title: ' 产品介绍 ' })).toStrictEqual({
    title: '产品介绍',
    content: '',
    source: '',
    category: 'company',
    imageUrls: [],
    albumCategoryIds: [],
    relatedKeywords: [],
  })
})

test('related keywords may arrive as the text of a list', () => {
  const reply = { ...record, relatedKeywords: '["护嗓糖"]' }
  expect(parseKnowledgeItem(reply)).toStrictEqual(record)
  expect(() => parseKnowledgeItem({ ...record, relatedKeywords: '护嗓糖' })).toThrow(
    '关联关键词响应格式无效',
  )
})

/**
 * Each image stays below the limit of 3,000,000 characters, but two come to more than 3,200,000.
 * They need different digits, because a repeated entry would count only once.
 */
const largeImage = (digit: string) => `data:image/png;base64,${digit.repeat(1_600_000)}`

test.each([
  ['知识数据格式无效', null],
  ['知识标题格式无效', { ...item, title: ' ' }],
  ['知识内容格式无效', { ...item, content: 'a\0b' }],
  ['知识分类无效', { ...item, category: 'news' }],
  ['标题和来源必须是单行文本', { ...item, title: '产品\n介绍' }],
  ['相册分类格式无效', { ...item, albumCategoryIds: 'c1' }],
  ['知识图片总大小超过限制', { ...item, imageUrls: [largeImage('1'), largeImage('2')] }],
])('%s', (message, value) => {
  expect(() => checkKnowledgeItem(value)).toThrow(message)
})

// A full record may be passed where a choice is read: its content and images are left out of the
// result. An image count of 21 is one above the most that an item can hold.
test('lists hold less of each item', () => {
  const { id, title, category, albumCategoryIds, source, createdAt, updatedAt } = record
  const choice = { id, title, category, albumCategoryIds, updatedAt }
  const summary = { ...choice, source, contentPreview: '第一行', imageCount: 1, createdAt }
  expect(parseKnowledgeOptions([record])).toStrictEqual([choice])
  expect(parseKnowledgeSummaries([summary])).toStrictEqual([summary])
  expect(() => parseKnowledgeSummaries([{ ...summary, imageCount: 21 }])).toThrow(
    '知识图片数量无效',
  )
})

// The space before the title survives and the content may be empty. Content that is missing
// altogether is refused, unlike in `checkKnowledgeItem`, which fills it in.
test('extracted texts stay as they were found', () => {
  const extract = { title: ' 关于我们', content: '', source: '', imageUrls: [], warnings: ['过长'] }
  expect(parseKnowledgeExtract(extract)).toStrictEqual(extract)
  expect(() => parseKnowledgeExtract({ title: '关于我们' })).toThrow('提取内容格式无效')
})
