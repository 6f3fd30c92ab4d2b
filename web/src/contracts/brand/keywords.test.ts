/*
 * Checks how replies with keywords and questions are read: gaps get defaults, unknown members
 * vanish, and a single bad item makes the whole list fail.
 */
import { expect, test } from 'vitest'
import { parseKeywordList, parseQuestionList } from './keywords.ts'

const KEYWORD = { id: 'k1', keyword: ' 净水器 ' }
const QUESTION = { id: 'q1', keywordId: 'k1', question: '怎么选？' }

test('what a keyword may lack is filled in, and what is unknown is dropped', () => {
  // The parser writes `source` as undefined here, which `toEqual` ignores. The empty `d` is a text
  // and stays.
  const longTailKeywords = [{ q: '滤芯', d: '', more: 1 }]
  const item = { ...KEYWORD, contentCount: 2.5, targetEngines: null, longTailKeywords, more: 1 }
  expect(parseKeywordList([item])).toEqual([
    {
      ...KEYWORD,
      contentCount: 2.5,
      publishedCount: 0,
      vyrScore: 0,
      targetEngines: [],
      longTailKeywords: [{ q: '滤芯', d: '' }],
    },
  ])
})

// A paused status counts as an achieved goal only while `goalAchieved` is missing; an explicit
// false wins over it.
test.each([
  [{ status: 'paused' }, true],
  [{ status: 'paused', goalAchieved: false }, false],
  [{}, false],
])('a question with %j', (fields, goalAchieved) => {
  expect(parseQuestionList([{ ...QUESTION, ...fields }])).toEqual([
    {
      ...QUESTION,
      ...fields,
      goalAchieved,
      articleCount: 0,
      competitorCount: 0,
      citationSourceCount: 0,
    },
  ])
})

// Null is refused for a status or a count, although the lists of a keyword may be null.
test.each([
  [parseKeywordList, '关键词列表', { ...KEYWORD, status: null }],
  [parseKeywordList, '关键词列表', { ...KEYWORD, contentCount: -1 }],
  [parseKeywordList, '关键词列表', { ...KEYWORD, keyword: '  ' }],
  [parseKeywordList, '关键词列表', { ...KEYWORD, targetEngines: [1] }],
  [parseQuestionList, '提问词列表', { ...QUESTION, goalAchieved: 'true' }],
  [parseQuestionList, '提问词列表', { ...QUESTION, articleCount: null }],
])('%o refuses the whole %s for one bad item', (parse, list, item) => {
  // This item satisfies both parsers, so the first refusal can only come from the bad item after
  // it.
  const good = { ...KEYWORD, ...QUESTION }
  expect(() => parse([good, item])).toThrow(`${list}响应格式无效`)
  expect(() => parse({ items: [good] })).toThrow(`${list}响应格式无效`)
})
