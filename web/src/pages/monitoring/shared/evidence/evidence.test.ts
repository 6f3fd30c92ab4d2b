import { expect, test } from 'vitest'
import { attributeAnswer, contactProfile } from './answer-attribution.ts'
import { citationLabel, tidyAnswerText } from './answer-text.ts'

const BRAND = {
  contactPhone: '138 0000 0003',
  contactWechat: 'Shili',
  website: 'https://WWW.Brand.example/',
  contactWebsite: 'shop.example',
}
const PHONE = { kind: 'phone', value: '138 0000 0003' }

test.each([
  ['a phone in two other forms is one hit', '13800000003 或 138-0000-0003', BRAND, [PHONE]],
  ['full-width digits count', '１３８ ００００ ０００３', BRAND, [PHONE]],
  ['a short number is never searched', '123456', { contactPhone: '123456' }, []],
  ['an empty profile matches nothing', '任何回答', {}, []],
  [
    'WeChat and hosts match in any case',
    'SHOP.example ＢＲＡＮＤ.example shili',
    BRAND,
    [
      { kind: 'wechat', value: 'Shili' },
      { kind: 'domain', value: 'brand.example' },
      { kind: 'website', value: 'shop.example' },
    ],
  ],
])('%s', (_behaviour, answer, brand, hits) => {
  expect(attributeAnswer(answer, [], contactProfile(brand)).contactHits).toEqual(hits)
})

test('only the own hosts and their subdomains are own, and only a brand with a site has any', () => {
  const citations = ['https://a.brand.example./x', 'https://notbrand.example', 'http://'].map(
    (url) => ({ title: '', url }),
  )
  const ownership = (brand: object) =>
    attributeAnswer('', citations, contactProfile(brand)).citationOwnership
  expect(ownership(BRAND)).toEqual(['own', 'third_party', 'unknown'])
  expect(ownership({})).toEqual(['unknown', 'unknown', 'unknown'])
})

test('lines that only look filled become one empty line, and visible ones stay as they are', () => {
  expect(tidyAnswerText(' a&nbsp;\r\n&NBSP;&#x020;\r\n\r\u200b\r\nb\n')).toBe('a&nbsp;\n\nb')
})

test.each([
  [' 2026 指南 ', 'https://www.a.example/', '2026 指南'],
  ['[1]、（2）', 'https://www.a.example/x', 'a.example'],
  ['', '/inside', '参考来源'],
  ['—', 'ftp://a.example', '参考来源'],
])('the citation "%s" of %s reads %s', (title, url, label) => {
  expect(citationLabel({ title, url })).toBe(label)
})
