import { expect, test } from 'vitest'
import { publicXiaohongshuLongformUrl, publicXiaohongshuUrl } from './xiaohongshu-addresses.ts'
import { prepareXiaohongshuContent, requireFewCards } from './xiaohongshu-content.ts'

const ID = 'a'.repeat(24)
const NOTE = `https://www.xiaohongshu.com/explore/${ID}`
const ITEM = `https://www.xiaohongshu.com/discovery/item/${ID}`

test.each([
  [`${ITEM}/?from=share#top`, ITEM, NOTE],
  [`${ITEM}?xsec_token=1`, null, NOTE],
  [`${NOTE}?XSEC_TOKEN=1`, null, null],
  [`${NOTE}\t`, NOTE, null],
  [NOTE + 'a'.repeat(9), null, null],
  [NOTE.replace('www.', 'user@www.'), null, null],
  [NOTE.replace('www.', 'creator.'), null, null],
])('%s', (address, olderPath, longForm) => {
  expect(publicXiaohongshuUrl(address)).toBe(olderPath)
  expect(publicXiaohongshuLongformUrl(address)).toBe(longForm)
})

test('a title may weigh 40, and is never shortened', () => {
  const prepare = (title: string) =>
    prepareXiaohongshuContent({ title, content: '<p>正文</p>', contentHash: '' }).title
  for (const title of ['a'.repeat(40), '字'.repeat(20)]) expect(prepare(title)).toBe(title)
  for (const title of [`${'a'.repeat(39)}字`, '^'.repeat(21)]) {
    expect(() => prepare(title)).toThrow('最多 20 字')
  }
  expect(() => prepare(' \u200B')).toThrow('可见文字')
})

test('dividers are left out of a note', () => {
  const article = {
    title: '标题',
    content: '<p>甲</p><hr class="line"/><p>乙</p>',
    contentHash: '',
  }
  expect(prepareXiaohongshuContent(article).html).toBe('<p>甲</p><p>乙</p>')
})

test.each([
  [
    'cards keep the numbers of steps',
    '<p>图</p><img src="/a.png">',
    '<p>1. 关</p><p>2. 拧</p><p>2.1. 慢</p>',
  ],
  [
    'a note without images keeps its list',
    '',
    '<ol><li>关</li><li>拧<ol><li>慢</li></ol></li></ol>',
  ],
])('%s', (_behaviour, rest, html) => {
  const content = `<ol><li>关</li><li>拧<ol><li>慢</li></ol></li></ol>${rest}`
  const prepared = prepareXiaohongshuContent({ title: '标题', content, contentHash: '' })
  expect(prepared.html.split('<p>图')[0]).toBe(html)
})

test('an article of more than 48 cards is refused, unless it goes out without its images', () => {
  const article = (paragraphs: number, rest = '<img src="/a.png">') =>
    prepareXiaohongshuContent({
      title: '标题',
      content: `<p>${'字'.repeat(60)}</p>`.repeat(paragraphs) + rest,
      contentHash: '',
    })
  requireFewCards(article(188))
  requireFewCards(article(200, ''))
  expect(() => requireFewCards(article(200))).toThrow('48 张卡片')
})
