import { expect, test } from 'vitest'
import { publicNeteaseUrl } from './netease-addresses.ts'
import { prepareNeteaseContent } from './netease-content.ts'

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

test('figures become paragraphs, nested ones too', () => {
  const figure = '<figure><figure><img src="/a.png"></figure><figcaption>滤芯</figcaption></figure>'
  const { html, images } = prepare('净水器怎么选', figure)
  expect(html).toBe(`<p>${images[0]?.marker}</p><p>滤芯</p>`)
})

test('an article around everything gives way to its blocks', () => {
  const blocks = '<h2>水质</h2><p>滤芯</p>'
  expect(prepare('净水器怎么选', `<article>${blocks}</article>`).html).toBe(blocks)
})

test.each([
  ['https://m.163.com:443/dy/article/abcdefgh12345678.html/?from=app#top', POST],
  [`${POST}?session_id=1`, null],
  [POST.replace('.com', '.com:8443'), null],
  [POST.replace('A', ''), null],
])('the public address of %s', (address, canonical) => {
  expect(publicNeteaseUrl(address)).toBe(canonical)
})
