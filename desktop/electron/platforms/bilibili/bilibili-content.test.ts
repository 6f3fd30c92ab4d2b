import { expect, test } from 'vitest'
import { publicBilibiliUrl } from './bilibili-addresses.ts'
import { parseBilibiliContentTopics } from './bilibili-content.ts'
import { coverDiagnosticText } from './bilibili-cover-diagnostic.ts'

test.each([
  ['#旅行， # 美食！ #旅行', ['旅行', '美食']],
  [`## #${'长'.repeat(41)}`, []],
  ['#a #b #c #d #e #f', ['a', 'b', 'c', 'd', 'e']],
  ['#旅行 \uD83D', []],
])('the topics of %j', (text, topics) => {
  expect(parseBilibiliContentTopics(text)).toEqual(topics)
})

test.each([
  ['https://m.bilibili.com/read/cv123/?from=a', 'https://www.bilibili.com/read/cv123'],
  [`https://www.bilibili.com/opus/${'1'.repeat(21)}`, null],
  ['https://www.bilibili.com/opus/1?session_id=a', null],
  ['https://member.bilibili.com/opus/1', null],
])('%s is the article %s', (address, url) => {
  expect(publicBilibiliUrl(address)).toBe(url)
})

test('a page can put no words of its own into the message about the cover', () => {
  const diagnostic = { originals: 1, layers: 101, blob: true, sameLayer: false }
  expect(coverDiagnosticText({ reason: '请致电', clicked: true, diagnostic })).toBe(
    'clicked / 1,?,?,?,?,1,0,?',
  )
})
