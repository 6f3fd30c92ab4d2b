import { expect, test, vi } from 'vitest'
import { UserFacingError } from '#bridge/user-facing-error.ts'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'
import { createWechatManualSession, type SaveWechatLogin } from './wechat-manual-session.ts'

const login = (account: string, session: string): BrowserCookie[] =>
  Object.entries({ bizuin: account, slave_user: 'gh_1', slave_sid: session }).map(
    ([name, value]) => ({ name, value, domain: 'mp.weixin.qq.com', path: '/', hostOnly: true }),
  )
const HOME = 'https://mp.weixin.qq.com/cgi-bin/home?t=home/index&token=42'

/** A window that was opened with a login and shows whatever the test says. */
function watching(seed = login('1', 'old')) {
  const shows = { url: HOME, isLoading: false, cookies: seed, isCurrent: () => true }
  const save = vi.fn<SaveWechatLogin>(async (_cookies, guard) => guard())
  const errors: string[] = []
  const session = createWechatManualSession({
    cookies: seed,
    save,
    read: async () => ({ ...shows }),
    onError: ({ code }) => errors.push(code),
  })
  return { session, shows, save, errors }
}

test('a login that was renewed is saved once, and one that is unchanged never', async () => {
  const { session, shows, save } = watching()
  expect(await session.check()).toBe(false)
  shows.cookies = login('1', 'new')
  expect(await Promise.all([session.check(), session.check()])).toEqual([true, true])
  expect(await session.check()).toBe(false)
  expect(save.mock.calls).toEqual([[shows.cookies, expect.any(Function)]])
})

test.each([
  ['/cgi-bin/appmsg?t=media/appmsg_edit&action=edit&token=42', true],
  ['/cgi-bin/appmsg?action=list&token=42', false],
  ['/cgi-bin/home?token=42&token=43', false],
  ['/cgi-bin/home?token=123456789012345678901', false],
  ['/cgi-bin/loginpage?token=42', false],
])('%s proves a login: %s', async (path, proves) => {
  const { session, shows } = watching()
  Object.assign(shows, { url: `https://mp.weixin.qq.com${path}`, cookies: login('1', 'new') })
  expect(await session.check()).toBe(proves)
})

test('another account is refused, and said so once until a login is saved again', async () => {
  const { session, shows, save, errors } = watching()
  const changed = 'PLATFORM_ACCOUNT_IDENTITY_CHANGED'
  shows.cookies = login('2', 'new')
  for (let check = 0; check < 3; check++) expect(await session.check()).toBe(false)
  expect(errors).toEqual([changed])
  expect(save).not.toHaveBeenCalled()

  save.mockRejectedValueOnce(new UserFacingError('CREDENTIAL_CHANGED', ''))
  shows.cookies = login('1', 'new')
  expect(await session.check()).toBe(false)
  expect(await session.check()).toBe(true)
  shows.cookies = login('2', 'new')
  await session.check()
  expect(errors).toEqual([changed, 'CREDENTIAL_CHANGED', changed])
})

test('nothing is saved from a page that was left, and nothing said about it', async () => {
  const { session, shows, errors } = watching()
  shows.cookies = login('1', 'new')
  shows.isCurrent = () => false
  expect(await session.check()).toBe(false)
  shows.isCurrent = () => true
  session.stop()
  expect(await session.check()).toBe(false)
  expect(errors).toEqual([])
})

test('a login whose account is unknown is never renewed', async () => {
  const { session, shows } = watching(login('unknown', 'old'))
  shows.cookies = login('1', 'new')
  expect(await session.check()).toBe(false)
})
