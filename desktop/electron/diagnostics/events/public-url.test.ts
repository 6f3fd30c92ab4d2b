/*
 * Runs diagnosticPublicUrl over a table of addresses and compares the whole result. An expected
 * undefined means that the address must not be told at all, while a string is the address as it
 * must come out, without the query or fragment parts that aren't needed to find the article.
 */
import { expect, test } from 'vitest'
import { diagnosticPublicUrl } from './public-url.ts'

const ARTICLE = 'https://zhuanlan.zhihu.com/p/123456'
const SN = '0123456789abcdef'
/**
 * The order and encoding that the function builds itself: __biz, mid, idx, sn, with == as %3D%3D.
 * The shuffled case must come out as this.
 */
const WECHAT = `https://mp.weixin.qq.com/s?__biz=MzA4NDI3Nw%3D%3D&mid=265&idx=1&sn=${SN}`

test.each([
  ['without what belongs to a reader', 'zhihu', `${ARTICLE}?from=me#comments`, ARTICLE],
  ['not on another port', 'zhihu', ARTICLE.replace('.com', '.com:8443'), undefined],
  ['not in plain text', 'zhihu', ARTICLE.replace('https', 'http'), undefined],
  ['not with a login', 'zhihu', ARTICLE.replace('//', '//me:secret@'), undefined],
  ['not below the host', 'zhihu', ARTICLE.replace('//', '//a.'), undefined],
  ['not of another page', 'zhihu', 'https://zhuanlan.zhihu.com/p/write', undefined],
  ['not of another platform', 'sohu', ARTICLE, undefined],
  ['not where articles have no address', 'baijiahao', 'https://baijiahao.baidu.com/s', undefined],
  ['not of an unknown platform', 'constructor', ARTICLE, undefined],
  [
    'in one order',
    'wechat_mp',
    `https://mp.weixin.qq.com/s?sn=${SN}&idx=1&mid=265&scene=1&__biz=MzA4NDI3Nw==`,
    WECHAT,
  ],
  [
    'in its short form',
    'wechat_mp',
    'https://mp.weixin.qq.com/s/a-short_1?scene=1',
    'https://mp.weixin.qq.com/s/a-short_1',
  ],
  ['not of a preview', 'wechat_mp', `${WECHAT}&preview=1`, undefined],
  ['not with two meanings', 'wechat_mp', `${WECHAT}&mid=266`, undefined],
  ['not of a broken text', 'wechat_mp', 'https://', undefined],
])('gives the address of an article %s', (_how, platformKey, raw, address) => {
  expect(diagnosticPublicUrl(platformKey, raw)).toBe(address)
})
