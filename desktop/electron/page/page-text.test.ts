import { expect, test } from 'vitest'
import { shownText } from './page-text.ts'

const HIDDEN = '<b hidden>藏</b>'

test.each([
  [
    'what is put away in different ways',
    `说${HIDDEN}<b style="visibility: hidden">藏</b>明`,
    '说明',
  ],
  [
    'what shows in something hidden',
    '<b style="visibility: hidden">藏<i style="visibility: visible">说明</i></b>',
    '说明',
  ],
  ['what is transparent', '说明<b style="opacity: 0">藏</b>', '说明'],
  ['what has no box of its own', '<b style="display: contents">说<br> 明</b>', '说明'],
  [
    'styles, scripts and icons',
    '<style>b {}</style><script>"藏"</script><svg><title>藏</title></svg>说明\ue61a',
    '说明',
  ],
  [
    'what a field or a drawing stands for',
    '<textarea>藏</textarea><canvas>藏</canvas>说明',
    '说明',
  ],
])('a page says nothing by %s', (_what, html, said) => {
  document.body.innerHTML = `<p>${html}</p>`
  const element = document.querySelector('p')
  expect(shownText(element)).toBe(said)
  element?.style.setProperty('display', 'none')
  expect(shownText(element)).toBe(said)
})

test('a page says nothing by what is folded away', () => {
  document.body.innerHTML = '说明<div style="height: 0; overflow: hidden"><p>藏</p></div>'
  expect(shownText(document.body)).toBe('说明')
})

test('an element outside the page, or in a frame, says what it holds', async () => {
  const copy = document.createElement('p')
  copy.innerHTML = '说<b>明</b>'
  document.body.innerHTML = '<iframe srcdoc="<p>说<b>明</b></p>"></iframe>'
  const frame = document.querySelector('iframe')
  await new Promise((resolve) => frame?.addEventListener('load', resolve))
  expect([shownText(copy), shownText(frame?.contentDocument?.body)]).toEqual(['说明', '说明'])
})
