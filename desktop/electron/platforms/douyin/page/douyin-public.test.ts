import { expect, test } from 'vitest'
import { watchForAnswers } from '../../kit/page/click-answer.ts'
import { element, showMarkup } from '../../kit/page/testing.ts'
import { checkPublicPage, resultLink, resultTarget } from './douyin-public.ts'

const NOTE = 'https://www.douyin.com/note/740000000000'
const link = (id: number) => `<a href="${NOTE}${id}?from=creator">查看作品</a>`

test.each([
  ['the one new work', `作品已上传 ${link(2)}${link(2)}`, `${NOTE}2`],
  ['the one with the words of success', `<p>发布成功 ${link(2)}</p>热门 ${link(3)}`, `${NOTE}2`],
  ['none of two others', `热门 ${link(2)}${link(3)}`, ''],
  ['no work that stood there before', `发布成功 ${link(1)}`, ''],
])('once the form has gone, the result is %s', (_which, markup, url) => {
  let intent = {}
  showMarkup(`<main><button>发布</button></main>${link(1)}`)
  document.addEventListener('click', () => (intent = {}), true)
  watchForAnswers('标题', () => intent)
  element('button').click()
  element('main').innerHTML = markup
  const input = { mediaKind: 'image' } as const
  expect([resultLink(input), resultTarget(input).ready]).toEqual([{ url }, url !== ''])
})

test('a note from before may lack the numbers of its steps', () => {
  showMarkup('<h1>标题</h1><div>关水，3 升冲洗</div>')
  const work = { mediaKind: 'image', title: '标题', caption: '', text: '1.关水2.3升冲洗' } as const
  expect(checkPublicPage(work, `${NOTE}1`).matches).toBe(true)
})
