import { expect, test } from 'vitest'
import { accountMetadata } from './platform-account-row.ts'

const row = {
  id: 'row-1',
  accountId: 'account-1',
  platformKey: 'zhihu',
  accountName: '',
  authType: 'cookie',
  status: 'active',
  bound: true,
  boundAt: '',
  updatedAt: '',
  lastPublished: '',
  publishQuotaUsed: 0,
  publishQuotaTotal: 10,
}

test('the console sees what an account is, and nothing that the service adds', () => {
  expect(accountMetadata({ ...row, cookies: [], qualificationState: 'clear' })).toEqual(row)
})

test.each([
  { status: 'expired' },
  { authType: 'password' },
  { platformKey: 'weibo' },
  { id: undefined },
  { publishQuotaUsed: 1.5 },
])('an account with %j is refused', (change) => {
  expect(() => accountMetadata({ ...row, ...change })).toThrow('账号同步响应无效，请重试')
})
