import { expect, test, vi } from 'vitest'
import { isolatedCommandsOf } from '../../publishing/scripts/page-function-slots.ts'
import { XIAOHONGSHU_PAGES } from './xiaohongshu-pages.ts'
import { completeRetainedReceipt, holdsLogin } from './xiaohongshu-window.ts'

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

const NOTE = 'a'.repeat(24)
const CREATOR = 'https://creator.xiaohongshu.com'

test.each([
  ['the page of this note', `${CREATOR}/publish/update?id=${NOTE}`, true],
  ['the list of notes', `${CREATOR}/new/note-manager`, true],
  ['the page of another', `${CREATOR}/publish/update?id=${'b'.repeat(24)}`, false],
  ['another page', `${CREATOR}/publish/publish`, false],
  ['a window that is gone', undefined, false],
])('a receipt turns the notice into a success on %s: %s', async (_page, address, isTold) => {
  const completeNotice = vi.fn(async () => {})
  const window = { retainedUrl: () => address, completeNotice }
  await completeRetainedReceipt(window, { url: `https://www.xiaohongshu.com/explore/${NOTE}` })
  expect(completeNotice).toHaveBeenCalledTimes(isTold ? 1 : 0)
})
