/*
 * Checks the list of platform accounts and the warnings about blocked ones. The two are treated
 * differently: one malformed account refuses its whole list, while a malformed warning is merely
 * dropped.
 */
import { expect, test } from 'vitest'
import { blockedQualificationWarnings, parsePlatformAccounts } from './platform-account.ts'

const account = {
  accountId: 'zh:1@brand',
  accountName: '品牌官方',
  authType: 'cookie',
  id: 'p1',
  platformKey: 'zhihu',
  bound: true,
  status: 'active',
  boundAt: '2026-03-01T02:00:00.000Z',
  updatedAt: '',
  lastPublished: '',
  publishQuotaUsed: 0,
  publishQuotaTotal: 5,
  qualificationState: 'blocked',
  qualificationCode: 'ZH_REALNAME',
  qualificationAt: '2026-03-01',
}

test('an account comes with a tidy name and what the platform thinks of it', () => {
  // The second account has a qualification state that is not known here and a null code. Neither
  // refuses the list; they become "unknown" and an empty text.
  const second = {
    ...account,
    id: 'p2',
    accountId: 'zh-2',
    accountName: '  小号 ',
    qualificationState: 'pending',
    qualificationCode: null,
    cookies: 'secret',
  }
  // The cookies must not come through, so they are taken out of what is expected.
  const { cookies: _dropped, ...known } = second
  expect(parsePlatformAccounts([account, second])).toStrictEqual([
    account,
    { ...known, accountName: '小号', qualificationState: 'unknown', qualificationCode: '' },
  ])
})

// The expired row fails because the account still counts as bound. The first duplicate row shares
// an account identifier across two platforms, the second shares the record's id.
test.each([
  ['平台账号格式无效', [null]],
  ['请填写有效的平台账号标识和名称', [{ ...account, accountName: ' ' }]],
  ['请填写有效的平台账号标识和名称', [{ ...account, accountName: '品牌\n' }]],
  ['请填写有效的平台账号标识和名称', [{ ...account, accountId: '-1' }]],
  ['平台账号响应格式无效', [{ ...account, status: 'expired' }]],
  ['平台账号响应格式无效', [{ ...account, publishQuotaUsed: -1 }]],
  ['平台账号列表包含重复账号', [account, { ...account, id: 'p2', platformKey: 'sohu' }]],
  ['平台账号列表包含重复账号', [account, { ...account, accountId: 'zh-2' }]],
  ['平台账号列表格式无效', { items: [account] }],
])('%s', (message, reply) => {
  expect(() => parsePlatformAccounts(reply)).toThrow(message)
})

test('warnings about blocked accounts never spoil the reply that carries them', () => {
  const warning = {
    platformAccountId: 'p1',
    qualificationState: 'blocked',
    qualificationCode: '',
    qualificationAt: '',
  }
  // These are no record, an account that is not blocked, and a warning without its other members.
  const others = [null, { ...warning, qualificationState: 'clear' }, { platformAccountId: 'p2' }]
  expect(blockedQualificationWarnings([...others, { ...warning, more: 1 }])).toStrictEqual([
    warning,
  ])
  expect(blockedQualificationWarnings(undefined)).toEqual([])
})
