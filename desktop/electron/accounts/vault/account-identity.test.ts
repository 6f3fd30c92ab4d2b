import { expect, test } from 'vitest'
import {
  mediaAccountDigest,
  needsLegacyProviderIdentityProof,
  resolvePlatformAccountIdentity,
} from './account-identity.ts'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'

const cookie = (domain: string, name: string, value: string): BrowserCookie => ({
  name,
  value,
  domain,
  path: '/',
})

const RED_ID = 'x-user-id-creator.xiaohongshu.com'
const OTHER = mediaAccountDigest('xiaohongshu', 'other')

test('the digest of an account never changes, since stored records hold it', () => {
  expect(mediaAccountDigest('bilibili', '123')).toBe(
    '3a95f6aabec1ae809e0165ac5b87d0ace89e5321d3824238055be73015161aaf',
  )
})

test.each<
  [behaviour: string, platform: string, cookies: BrowserCookie[], given?: string, id?: string]
>([
  [
    'cookies that agree name the account',
    'bilibili',
    [
      cookie('.Bilibili.com', 'DedeUserID', '123'),
      cookie('member.bilibili.com', 'DedeUserID', '123'),
      cookie('live.bilibili.com', 'DedeUserID', '456'),
    ],
    undefined,
    '123',
  ],
  [
    'cookies that differ name nobody',
    'bilibili',
    [
      cookie('.bilibili.com', 'DedeUserID', '123'),
      cookie('member.bilibili.com', 'DedeUserID', '456'),
    ],
  ],
  [
    'Sohu keeps the account as JSON',
    'sohu',
    [cookie('mp.sohu.com', 'mpCreatorId', encodeURIComponent('{"id":121,"status":1}'))],
    undefined,
    '121',
  ],
  ['a Sohu account without an id is none', 'sohu', [cookie('mp.sohu.com', 'mpCreatorId', '{}')]],
  ['text that is no JSON is none', 'sohu', [cookie('mp.sohu.com', 'mpCreatorId', '%E0%A4%A')]],
  [
    'cookie and server may not name different accounts',
    'xiaohongshu',
    [cookie('.xiaohongshu.com', RED_ID, 'mine')],
    OTHER,
  ],
  ['the server alone is enough', 'xiaohongshu', [], OTHER, 'other'],
  [
    'an invalid cookie outweighs it',
    'xiaohongshu',
    [cookie('.xiaohongshu.com', RED_ID, '?')],
    OTHER,
  ],
  ['a text that is no digest does not count', 'xiaohongshu', [], 'other'],
  ['where no server is asked none is believed', 'netease', [], OTHER],
])('%s', (_behaviour, platform, cookies, given, id) => {
  expect(resolvePlatformAccountIdentity(platform, cookies, given)).toBe(
    id && mediaAccountDigest(platform, id),
  )
})

test.each<[behaviour: string, needed: boolean, platform: string, BrowserCookie[], given?: string]>([
  ['an old login without any identity', true, 'zhihu', [cookie('.zhihu.com', 'z_c0', 'x')]],
  ['a login with its identity', false, 'zhihu', [], OTHER],
  [
    'a login whose cookie is broken',
    false,
    'xiaohongshu',
    [cookie('xiaohongshu.com', RED_ID, '?')],
  ],
  ['a platform without identities', false, 'csdn', []],
])('%s needs a proof: %s', (_behaviour, needed, platform, cookies, given) => {
  expect(needsLegacyProviderIdentityProof(platform, cookies, given)).toBe(needed)
})
