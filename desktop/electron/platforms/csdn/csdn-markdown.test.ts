import { expect, test } from 'vitest'
import { mentionsArticle, publicCsdnUrl } from './csdn-addresses.ts'
import { csdnMarkdownFromHtml } from './csdn-markdown.ts'

const MARKER = `VYR配图${'a'.repeat(32)}_0`
const POST = 'https://blog.csdn.net/me/article/details/12'

test.each([
  [
    'blocks',
    `<h2>H</h2><p>P<b> B </b></p><figure><p>${MARKER}</p></figure><hr>`,
    `## H\n\nP**B**\n\n${MARKER}\n\n---`,
  ],
  ['what is empty', '<h1> </h1><pre> \n</pre><p>a<em> </em>b</p>', 'a b'],
  ['links', '<p><a href="https://a.cn/">甲</a><a>乙</a></p>', '[甲](https://a.cn/)乙'],
  ['a quote of two lines', '<blockquote>甲 <br>乙</blockquote>', '> 甲\n> 乙'],
  ['an empty item, and a short second line', '<ol><li></li><li>甲<br>乙</li></ol>', '2. 甲\n乙'],
  ['a marker before digits', `<ul><li><p>${MARKER}</p>2024</li></ul>`, `- ${MARKER} 2024`],
  [
    'text that looks like a tag',
    '<p>List&lt;String> a &lt; b <code>&lt;i></code></p>',
    'List&lt;String> a < b `<i>`',
  ],
  ['code', '<pre><code>&lt;b>\n  x\n</code></pre>', '```\n<b>\n  x\n```'],
])('Markdown of %s', (_what, html, markdown) => {
  expect(csdnMarkdownFromHtml(html)).toBe(markdown)
})

test.each([
  [`${POST}/?spm=1#top`, POST],
  [`${POST}?Session=1`, null],
  [`${POST}x`, null],
  [POST.replace('blog.', 'me@blog.'), null],
  [POST.replace('blog.', 'editor.'), null],
])('the public address of %s', (address, canonical) => {
  expect(publicCsdnUrl(address)).toBe(canonical)
})

test('a post that the article itself points to is known, linked or not', () => {
  const texts = [`[前文](${POST}/?spm=1)`, `见${POST}。`, `${POST}3`]
  expect(texts.map((text) => mentionsArticle(text, POST))).toEqual([true, true, false])
})
