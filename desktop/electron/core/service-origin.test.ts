import { expect, test } from 'vitest'
import { apiOrigin } from './service-origin.ts'

test.each([
  [undefined, 'http://127.0.0.1:8787'],
  ['https://service.example/', 'https://service.example'],
  ['http://localhost:99', 'http://localhost:99'],
])('the service address %s has the origin %s', (raw, origin) => {
  expect(apiOrigin(raw)).toBe(origin)
})

test.each([
  'https://service.example/api',
  'https://service.example/?a',
  'https://service.example/#a',
  'https://user@service.example',
  'http://service.example',
  'service.example',
])('%s is refused as a service address', (raw) => {
  expect(() => apiOrigin(raw)).toThrow()
})
