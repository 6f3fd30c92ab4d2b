import { expect, test } from 'vitest'
import { showMarkup } from '../../kit/page/testing.ts'
import { BAIJIAHAO_LIST } from '../baijiahao-addresses.ts'
import { resultTargetOf } from './baijiahao-result.ts'

const POST = 'https://baijiahao.baidu.com/s?id=1234567890'
const POST_LINK = `<a href="${POST}&from=pc">查看文章</a>`
const LIST_LINK = `<a href="${BAIJIAHAO_LIST}">查看发布状态</a>`

test.each([
  ['发布成功', POST_LINK, { ready: true, step: 'result', url: POST }],
  ['提交成功，正在审核中', LIST_LINK + POST_LINK, { ready: true, step: 'result-management' }],
  ['您的文章《滤芯多久换》已发布', POST_LINK, { ready: false }],
])('a page without an editor that says “%s” leads on by %s', (words, links, target) => {
  showMarkup(`<h1>${words}</h1><p>${links}</p>`)
  const request = { title: '净水器怎么选', nonce: 'run', confirmed: true }
  expect(resultTargetOf(request)).toMatchObject(target)
})
