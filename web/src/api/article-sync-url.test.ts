import { expect, test } from 'vitest'
import { articleSyncUrlFor } from './article-sync-url.ts'

test.each([
  ['/api', 'https://console.example/settings', 'https://console.example/api/client-sync/articles'],
  ['https://api.example/v1/', 'http://a.example/', 'https://api.example/v1/client-sync/articles'],
  ['/api', 'vyr://app/settings', ''],
  ['https://user@api.example', 'https://console.example/', ''],
  ['/api?key=1', 'https://console.example/', ''],
])('articles for %s on %s go to "%s"', (base, page, address) => {
  expect(articleSyncUrlFor(base, page)).toBe(address)
})
