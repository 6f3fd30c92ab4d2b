import { expect, test } from 'vitest'
import { prepareWechatMpContent } from './wechat-mp-content.ts'

test('only paragraphs of running text get a space below them', () => {
  const image = `<img src="/uploads/${'a'.repeat(64)}.png">`
  const content = `<div><p>一</p></div><ul><li><p>二</p></li></ul><blockquote><p>三</p></blockquote>${image}<p>四${image}</p><p><b>五</b></p>`
  const { html } = prepareWechatMpContent({ title: '标题', content, contentHash: '' })
  const spaced = [...html.matchAll(/<p style="margin-bottom: 24px;">(.*?)<\/p>/gu)]
  expect(spaced.map(([, inner]) => inner)).toEqual(['一', '<b>五</b>'])
})
