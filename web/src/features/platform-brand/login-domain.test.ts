import { expect, test } from 'vitest'
import { loginDomainDnsHint } from './login-domain.ts'

test.each([
  ['', 'www'],
  ['brand.com', '@'],
  [' HTTPS://Brand.com./login ', '@'],
  ['login.brand.com', 'login'],
  ['a.b.brand.com', 'a.b'],
  ['brand.com.cn', '@'],
  ['login.brand.com.cn', 'login'],
])('the record of "%s" is made for the host %s', (domain, recordHost) => {
  expect(loginDomainDnsHint(domain, 'entry.example.net')).toMatchObject({
    recordHost,
    recordType: 'CNAME',
    recordValue: 'entry.example.net',
  })
})
