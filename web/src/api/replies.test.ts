import { expect, test } from 'vitest'
import { articleSyncUrlFor } from './article-sync-url.ts'
import { safeHref } from './replies.ts'

test.each([
  [' /articles?id=1 ', '/articles?id=1'],
  ['HTTPS://Brand.example', 'https://brand.example/'],
  ['//brand.example', ''],
  ['javascript:alert(1)', ''],
  ['brand.example', ''],
  [7, ''],
])('a link to %s leads to "%s"', (value, href) => {
  expect(safeHref(value)).toBe(href)
})

test.each([
  ['/api', 'https://console.example/settings', 'https://console.example/api/client-sync/articles'],
  ['https://api.example/v1/', 'http://a.example/', 'https://api.example/v1/client-sync/articles'],
  ['/api', 'vyr://app/settings', ''],
  ['https://user@api.example', 'https://console.example/', ''],
  ['/api?key=1', 'https://console.example/', ''],
])('articles for %s on %s go to "%s"', (base, page, address) => {
  expect(articleSyncUrlFor(base, page)).toBe(address)
})
