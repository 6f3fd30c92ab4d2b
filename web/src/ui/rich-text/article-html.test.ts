import { expect, test } from 'vitest'
import { articleTextToHtml, stripArticleFrame } from './article-html.ts'

test.each([
  ['   ', ''],
  ['滤芯 & 水质\n半年 < 一年', '<p>滤芯 &amp; 水质<br>半年 &lt; 一年</p>'],
  [' 先看<b>水质</b> ', ' 先看<b>水质</b> '],
])('%j becomes %j', (text, html) => {
  expect(articleTextToHtml(text)).toBe(html)
})

test.each([
  [
    'the title alone',
    '<article><h1>净水 &amp; <b>滤芯</b></h1><p>正文</p></article>',
    '<p>正文</p>',
  ],
  ['no other heading', '<h1>先看水质</h1><p>正文</p>', '<h1>先看水质</h1><p>正文</p>'],
  ['no later heading', '<p>正文</p><h1>净水 & 滤芯</h1>', '<p>正文</p><h1>净水 & 滤芯</h1>'],
  [
    'no part of a body',
    '<article><p>一</p></article><p>二</p>',
    '<article><p>一</p></article><p>二</p>',
  ],
])('a preview below the title leaves out %s', (_what, html, body) => {
  expect(stripArticleFrame(html, '净水 & 滤芯')).toBe(body)
})

test('a heading full of open brackets does not hold up the page', () => {
  const html = `<h1>${'<'.repeat(1_000_000)}</h1>`
  expect(stripArticleFrame(html, '净水')).toBe(html)
}, 5000)
