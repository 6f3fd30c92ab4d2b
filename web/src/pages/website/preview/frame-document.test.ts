import { expect, test } from 'vitest'
import { parseInertHtml } from '../../../features/previews/preview-images.ts'
import { previewDocument, publicDocument } from './frame-document.ts'

const PAGE = `
  <section id="products"><h2>产品与服务</h2></section>
  <section id="hero"><h1>一杯好水</h1></section>
  <section id="twin"><h2>产品与服务</h2><p>上门测水</p></section>
  <section id="untitled"><h2></h2><h3>次日安装</h3></section>`

test.each([
  ['a first screen further down', ['一杯好水 ', ''], 'hero'],
  ['a module with the title of another', ['产品与服务', '上门测水'], 'twin'],
  ['a module whose title has just been cleared', ['', '', '次日安装'], 'untitled'],
  ['the top, when nothing tells the module', ['', ''], undefined],
])('a preview opens at %s', (_place, texts, id) => {
  const page = parseInertHtml(previewDocument(PAGE, { texts }))
  expect(page.querySelector('[style*="scroll-initial-target"]')?.id).toBe(id)
})

test.each([
  ['https://example.com/a', true],
  ['mailto:a@example.com', true],
  ['#products', true],
  ['vyr://app/login', false],
  [' VYR://app/login', false],
  ['javascript:alert(1)', false],
  ['file:///etc/passwd', false],
])('whether a link of a published page to %s works: %s', (target, works) => {
  const html = [
    `<a href="${target}">a</a>`,
    `<svg><a xlink:href="${target}"></a></svg>`,
    `<form action="${target}"><button formaction="${target}"></button></form>`,
  ]
  const left = html.map((part) => publicDocument(part)?.includes(target.trim()))
  expect(left).toEqual([works, works, works])
})

test.each(['set', 'animate'])('no <%s> leads the console away once the page is shown', (name) => {
  const html = `<svg><a><${name} attributeName="href" to="vyr://app/login" /><text>a</text></a></svg>`
  for (const shown of [previewDocument(html), publicDocument(html)]) {
    expect(shown).toContain('<text>a</text>')
    expect(shown).not.toContain('vyr:')
  }
})

test.each([
  ['an article about /src/main', '<p>代码放在 /src/main/java</p>', true],
  ['the console in development', '<script type="module" src="/src/main.tsx"></script>', false],
  ['a reply that is no page', '{"error":"<none>"}', false],
])('tells whether %s is a published page', (_what, html, isPage) => {
  expect(publicDocument(html) !== undefined).toBe(isPage)
})
