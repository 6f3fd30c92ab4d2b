import { expect, test } from 'vitest'
import { isolatedCommandsOf } from '../../publishing/scripts/page-function-slots.ts'
import { XIAOHONGSHU_PAGES } from './xiaohongshu-pages.ts'
import { holdsLogin } from './xiaohongshu-window.ts'

test.each([
  [['web_session'], true],
  [['access-token-creator.xiaohongshu.com'], true],
  [['galaxy_creator_session_id', 'x-user-id-creator.xiaohongshu.com'], true],
  [['galaxy_creator_session_id'], false],
  [['x-user-id-creator.xiaohongshu.com', 'webId'], false],
])('whether the cookies %j are a login: %s', async (held, isLogin) => {
  const hasCookies = async (names: readonly string[]) => names.every((name) => held.includes(name))
  expect(await holdsLogin({ hasCookies })).toBe(isLogin)
})

// A name that stands in only one of the two would silently go to the source editor's function.
test('the window routes every isolated command that has a page function, and no other', () => {
  const served = Object.keys(XIAOHONGSHU_PAGES.isolatedCommands)
  expect(served.toSorted()).toEqual(isolatedCommandsOf('xiaohongshu').toSorted())
})
