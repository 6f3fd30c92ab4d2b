import { expect, test } from 'vitest'
import { publicNeteaseUrl } from './netease-addresses.ts'
import { neteaseMarkup, prepareNeteaseContent } from './netease-content.ts'

const POST = 'https://www.163.com/dy/article/ABCDEFGH12345678.html'

const prepare = (title: string, content = '<p>正文</p>') =>
  prepareNeteaseContent({ title, content, contentHash: '' })

test.each([
  ['eight Latin letters', 'a'.repeat(8), '文', 'NE_TITLE_INVALID'],
  ['81 Chinese characters', '字'.repeat(81), '文', 'NE_TITLE_INVALID'],
  ['a text that is too long', '字'.repeat(5), '文'.repeat(20_001), 'NE_CONTENT_LENGTH'],
])('%s cannot be published', (_what, title, content, code) => {
  expect(() => prepare(title, content)).toThrow(expect.objectContaining({ code }))
})

test.each([9, 160])('%i Latin letters are a title', (length) => {
  expect(prepare('a'.repeat(length)).title).toHaveLength(length)
})

test.each([
  [
    'figures become paragraphs, nested ones too',
    '<figure><figure><p>滤芯</p></figure><figcaption>图</figcaption></figure>',
    '<p>滤芯</p><p>图</p>',
  ],
  [
    'an article around everything gives way to its blocks',
    '<article><h2>水质</h2><p>滤芯</p></article>',
    '<h2>水质</h2><p>滤芯</p>',
  ],
  [
    'the paragraphs of a quote and of an item become its lines',
    '<blockquote>\n<p>甲</p>\n<p>乙 <b>丙</b></p></blockquote><ol><li><p>丁</p><pre>x\n y\n</pre>戊<br><p>己</p></li></ol>',
    '<blockquote>\n甲<br>乙 <b>丙</b></blockquote><ol><li>丁<br>x<br> y<br>戊<br>己</li></ol>',
  ],
])('%s', (_behaviour, html, markup) => {
  expect(neteaseMarkup(html)).toBe(markup)
})

test.each([
  ['https://m.163.com:443/dy/article/abcdefgh12345678.html/?from=app#top', POST],
  [`${POST}?session_id=1`, null],
  [POST.replace('.com', '.com:8443'), null],
  [POST.replace('A', ''), null],
])('the public address of %s', (address, canonical) => {
  expect(publicNeteaseUrl(address)).toBe(canonical)
})
