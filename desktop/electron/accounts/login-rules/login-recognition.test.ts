import { expect, test } from 'vitest'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'
import {
  inspectPlatformLogin,
  platformCookies,
  type LoginVerification,
} from './login-recognition.ts'

const NOW = Date.parse('2026-03-01T00:00:00Z')
const SECONDS = NOW / 1000

function cookie(domain: string, name: string, more: Partial<BrowserCookie> = {}): BrowserCookie {
  return { name, value: 'x', domain, path: '/', ...more }
}

test('takes the live cookies of the platform, in their order', () => {
  const own = [
    cookie('.ZhiHu.com', 'capital'),
    cookie('www.zhihu.com', 'host', { hostOnly: true }),
    cookie('zhihu.com', 'later', { expirationDate: SECONDS + 0.001 }),
  ]
  const others = [
    cookie('notzhihu.com', 'lookalike'),
    cookie('zhihu.com.example', 'longer'),
    cookie('zhihu.com', 'empty', { value: '' }),
    cookie('zhihu.com', 'now', { expirationDate: SECONDS }),
    cookie('zhihu.com', 'never', { expirationDate: Number.POSITIVE_INFINITY }),
    { name: 'nowhere', value: 'x' },
  ]
  expect(platformCookies('zhihu', [others[0]!, ...own, ...others], NOW)).toEqual(own)
  expect(platformCookies('constructor', own, NOW)).toEqual([])
})

test('counts the cookies of a single host without those below it', () => {
  const single = cookie('.youku.com', 'login')
  expect(platformCookies('dayu', [single, cookie('www.youku.com', 'video')], NOW)).toEqual([single])
})

const verified = (platform: string) => ({ ready: true, reason: `${platform}_creator_verified` })

interface Case {
  address: string
  cookies: BrowserCookie[]
  verification?: LoginVerification
}

test.each<[platform: string, Case]>([
  [
    'baijiahao',
    { address: 'https://baijiahao.baidu.com/', cookies: [cookie('.baidu.com', 'BDUSS')] },
  ],
  [
    'toutiao',
    { address: 'https://mp.toutiao.com/', cookies: [cookie('.toutiao.com', 'sid_guard')] },
  ],
  [
    'dayu',
    {
      address: 'https://mp.dayu.com/dashboard/index',
      cookies: [cookie('.youku.com', 'login')],
      verification: verified('dayu'),
    },
  ],
  [
    'sohu',
    {
      address: 'https://mp.sohu.com/home',
      cookies: [cookie('.sohu.com', 'ppinf')],
      verification: verified('sohu'),
    },
  ],
  [
    'wechat_mp',
    {
      address: 'https://mp.weixin.qq.com/cgi-bin/home?t=home/index&token=123',
      cookies: [cookie('mp.weixin.qq.com', 'slave_sid', { hostOnly: true })],
    },
  ],
  ['zhihu', { address: 'https://www.zhihu.com/creator', cookies: [cookie('.zhihu.com', 'z_c0')] }],
  [
    'xiaohongshu',
    {
      address: 'https://creator.xiaohongshu.com/new/home',
      cookies: [
        cookie('.xiaohongshu.com', 'galaxy_creator_session_id'),
        cookie('.xiaohongshu.com', 'x-user-id-creator.xiaohongshu.com'),
      ],
    },
  ],
  [
    'ctrip',
    { address: 'https://we.ctrip.com/home/home', cookies: [cookie('.ctrip.com', 'cticket')] },
  ],
  [
    'bilibili',
    {
      address: 'https://member.bilibili.com/platform/home',
      cookies: [cookie('.bilibili.com', 'SESSDATA'), cookie('.bilibili.com', 'DedeUserID')],
    },
  ],
  [
    'netease',
    { address: 'https://mp.163.com/subscribe_v4/', cookies: [cookie('.163.com', 'NTES_SESS')] },
  ],
  [
    'csdn',
    {
      address: 'https://mp.csdn.net/',
      cookies: [cookie('.csdn.net', 'UserToken'), cookie('.csdn.net', 'UserInfo')],
    },
  ],
  [
    'douyin',
    {
      address: 'https://creator.douyin.com/creator-micro/home',
      cookies: [cookie('.douyin.com', 'sessionid')],
      verification: verified('douyin'),
    },
  ],
])('%s is signed in, and not once its cookies are gone', (platform, login) => {
  const { address, cookies, verification } = login
  expect(inspectPlatformLogin(platform, address, cookies, NOW, verification)).toEqual({
    ready: true,
    reason: 'credential_detected',
    cookies,
  })
  expect(inspectPlatformLogin(platform, address, [], NOW, verification)).toEqual({
    ready: false,
    reason: 'credential_missing',
  })
})

test.each<[behaviour: string, platform: string, reason: string, Case]>([
  [
    'a page of another site proves nothing',
    'zhihu',
    'unsupported_page',
    { address: 'https://zhihu.example/creator', cookies: [cookie('.zhihu.com', 'z_c0')] },
  ],
  [
    'a login is judged in the back office only',
    'toutiao',
    'login_required',
    { address: 'https://www.toutiao.com/', cookies: [cookie('.toutiao.com', 'sessionid')] },
  ],
  [
    'a sign-in page is never ready',
    'ctrip',
    'login_required',
    { address: 'https://we.ctrip.com/account/Login', cookies: [cookie('.ctrip.com', 'cticket')] },
  ],
  [
    'a path that only begins like the creator page is another page',
    'zhihu',
    'credential_missing',
    { address: 'https://www.zhihu.com/creators', cookies: [cookie('.zhihu.com', 'z_c0')] },
  ],
  [
    'a cookie that the page would not get does not count',
    'bilibili',
    'credential_missing',
    {
      address: 'https://member.bilibili.com/platform/home',
      cookies: [
        cookie('.bilibili.com', 'SESSDATA', { path: '/plat' }),
        cookie('bilibili.com', 'DedeUserID', { hostOnly: true }),
      ],
    },
  ],
  [
    'a session number has only digits',
    'wechat_mp',
    'credential_missing',
    {
      address: 'https://mp.weixin.qq.com/cgi-bin/home?token=12a',
      cookies: [cookie('.weixin.qq.com', 'bizuin')],
    },
  ],
  [
    'without an answer of the server the login stays open',
    'dayu',
    'dayu_check_unavailable',
    { address: 'https://mp.dayu.com/', cookies: [cookie('.dayu.com', 'login')] },
  ],
  [
    'the answer of another platform is none',
    'sohu',
    'dayu_creator_verified',
    {
      address: 'https://mp.sohu.com/',
      cookies: [cookie('.sohu.com', 'ppinf')],
      verification: verified('dayu'),
    },
  ],
  [
    'an expired session keeps its cookies, but the server knows',
    'douyin',
    'douyin_session_rejected',
    {
      address: 'https://creator.douyin.com/',
      cookies: [cookie('.douyin.com', 'sessionid')],
      verification: { ready: false, reason: 'douyin_session_rejected' },
    },
  ],
  [
    'cookies do not outweigh a rejection',
    'netease',
    'netease_session_rejected',
    {
      address: 'https://mp.163.com/',
      cookies: [cookie('.163.com', 'NTES_SESS')],
      verification: { ready: false, reason: 'netease_session_rejected' },
    },
  ],
])('%s', (_behaviour, platform, reason, { address, cookies, verification }) => {
  expect(inspectPlatformLogin(platform, address, cookies, NOW, verification)).toEqual({
    ready: false,
    reason,
  })
})

test('NetEase may still show the address of its login page when the creator is known', () => {
  const cookies = [cookie('.163.com', 'other')]
  const page = 'https://mp.163.com/#/login'
  expect(inspectPlatformLogin('netease', page, cookies, NOW, verified('netease')).ready).toBe(true)
  expect(inspectPlatformLogin('netease', page, cookies, NOW).ready).toBe(false)
})
