import { expect, test } from 'vitest'
import {
  ORIGIN,
  publicWechatMpNavigationUrl,
  publicWechatMpUrl,
  wechatMpImageKey,
} from './wechat-mp-addresses.ts'

const SHORT = `${ORIGIN}/s/Qx7_kR-1`
const LONG = `${ORIGIN}/s?__biz=MzA3NDk%3D&mid=26&idx=1&sn=${'ab'.repeat(8)}`
const IMAGES = 'https://mmbiz.qpic.cn'

test.each([
  [`${SHORT}?scene=1#rd`, SHORT, SHORT],
  [`${SHORT}?token=123&lang=zh_CN`, null, SHORT],
  [`${SHORT}?token=123&lang=zh_CN&scene=1`, null, null],
  [`${SHORT}?tempkey=1`, null, null],
  [SHORT.slice(0, -1), null, null],
  [`${LONG.replace(/ab$/u, 'AB')}&chksm=1`, LONG, LONG],
  [`${LONG}&token=123&lang=zh_CN`, null, null],
  [SHORT.replace('.com', '.com.example'), null, null],
])('%s as a post and as a link', (address, post, link) => {
  expect([publicWechatMpUrl(address), publicWechatMpNavigationUrl(address)]).toEqual([post, link])
})

test.each([
  [`${IMAGES}/mmbiz_png/a/640?wx_fmt=png`, `${IMAGES}/mmbiz_png/a`],
  [`${IMAGES}/sz_mmbiz_gif/a/0`, `${IMAGES}/sz_mmbiz_gif/a`],
  [`${IMAGES}/mmbiz/a/01`, `${IMAGES}/mmbiz/a/01`],
  ['https://brand.example/mmbiz/a/640', ''],
])('the key of %s', (address, key) => {
  expect(wechatMpImageKey(address)).toBe(key)
})
