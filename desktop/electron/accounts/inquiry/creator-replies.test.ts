import { expect, test } from 'vitest'
import { sha256 } from '../../core/digest.ts'
import {
  dayuNickname,
  inspectDayuCreatorHtml,
  inspectDouyinUserInfo,
  inspectNeteaseNavinfo,
  inspectSohuAccounts,
  neteaseNickname,
  sohuNickname,
} from './creator-replies.ts'

const config = (value: object) => `var globalConfig = ${JSON.stringify(value)};`
const page = (...scripts: string[]) =>
  `<title>大鱼号</title>${scripts.map((script) => `<SCRIPT type="a">${script}</script >`).join('<p>')}`
const creator = { isLogin: true, wmid: 'wm_1', weMediaName: null, subjectname: '示例净水' }

test.each([
  ['a creator', page('var a = 1', `let b;\n  ${config(creator)} run()`), 'creator_verified'],
  ['a visitor', page(config({ isLogin: false })), 'session_rejected'],
  ['a user without an account', page(config({ isLogin: true, wmid: 5 })), 'no_creator'],
  [
    'a semicolon on the next line',
    page(`\n${config(creator).replace(/;$/u, '\n;')}`),
    'creator_verified',
  ],
  ['two assignments', page(config(creator), config(creator)), 'check_unavailable'],
  ['two assignments in one line', page(config(creator) + config(creator)), 'check_unavailable'],
  ['an assignment to something like it', page(`x.${config(creator)}`), 'check_unavailable'],
  ['an object that is no JSON', page('var globalConfig = {isLogin: true};'), 'check_unavailable'],
  ['a text that only looks like a script', `<p>${config(creator)}</p>`, 'check_unavailable'],
  ['a script that never ends', `<script>${config(creator)}`, 'check_unavailable'],
])("Dayu's page with %s", (_what, html, reason) => {
  const verdict = inspectDayuCreatorHtml(html)
  expect(verdict).toEqual({ ready: reason === 'creator_verified', reason: `dayu_${reason}` })
})

test("Dayu's page names the account, and its identity only on request", () => {
  const html = page(config(creator))
  expect(dayuNickname(html)).toBe('示例净水')
  expect(inspectDayuCreatorHtml(html, { includeIdentity: true })).toEqual({
    ready: true,
    reason: 'dayu_creator_verified',
    identityHash: sha256('dayu:wm_1'),
  })
})

test('a page made to stall the client is read quickly', () => {
  const size = 256 * 1024
  const begun = performance.now()
  const assignment = ';var globalConfig={'
  const pieces = ['<script ', '<script>', '</script', '\n', ';var\n', '}', '} ', '{};']
  for (const piece of [...pieces, assignment, `${assignment}}`, `${assignment}}\n`]) {
    const filled = piece.repeat(size / piece.length)
    expect(inspectDayuCreatorHtml(filled).ready).toBe(false)
    expect(inspectDayuCreatorHtml(page(filled)).ready).toBe(false)
    expect(inspectDayuCreatorHtml(page(assignment + filled)).ready).toBe(false)
  }
  // A busy machine needs a second; looking again from every character takes minutes.
  expect(performance.now() - begun).toBeLessThan(20_000)
})

test.each([
  [{ status_code: 0, user: { uid: '7' } }, 'creator_verified'],
  [{ status_code: 0, user: { uid: '0', short_id: 0, nickname: '小云' } }, 'creator_verified'],
  [{ status_code: 0, user: { uid: '0', nickname: ' ' } }, 'no_creator'],
  [{ status_code: 0, user: null }, 'session_rejected'],
  [{ status_code: 8 }, 'session_rejected'],
  [{ status_code: 7, status_msg: '请重新登录' }, 'session_rejected'],
  [{ status_code: 7, status_msg: '系统繁忙' }, 'check_unavailable'],
  [{ status_code: 0, user: [] }, 'check_unavailable'],
  [[], 'check_unavailable'],
])('Douyin answers %j: %s', (reply, reason) => {
  expect(inspectDouyinUserInfo(reply).reason).toBe(`douyin_${reason}`)
})

test.each([
  [{ code: 1, data: { wemediaId: 'abc', tname: '示例' } }, 'creator_verified', '示例'],
  [{ code: 200, data: { user: { userId: 5, nickName: '例' } } }, 'creator_verified', '例'],
  [{ code: 0, data: { wemediaId: '', userId: 'abc', tname: '示例' } }, 'no_creator'],
  [{ code: 0, data: null }, 'session_rejected'],
  [{ code: 100_021, data: { wuid: 1 } }, 'session_rejected'],
  [{ code: 2, data: { wuid: 1, tname: '示例' } }, 'check_unavailable'],
  [{ code: 0, data: 'busy' }, 'check_unavailable'],
  [null, 'check_unavailable'],
])('NetEase answers %j: %s', (reply, reason, name?) => {
  expect(inspectNeteaseNavinfo(reply).reason).toBe(`netease_${reason}`)
  expect(neteaseNickname(reply)).toBe(name)
})

const sohu = (...accounts: object[]) => ({
  code: 2_000_000,
  data: { data: [{ accountInfos: [] }, { accountInfos: accounts }] },
})
const choice = (value: string, domain = 'mp.sohu.com') => ({ name: 'mpCreatorId', value, domain })
const first = choice(encodeURIComponent('{"id":"1","status":1}'))

test.each([
  ['the chosen account', sohu({ id: 1, status: 1 }, { id: 2, status: 1 }), [first], 'verified'],
  ['no choice', sohu({ id: 1, status: 1 }), [], 'select'],
  ['two choices', sohu({ id: 1, status: 1 }), [first, choice('{}', '.sohu.com')], 'select'],
  ['an unreadable choice', sohu({ id: 1, status: 1 }), [choice('%')], 'select'],
  ['another state than chosen', sohu({ id: 1, status: '1' }), [first], 'select'],
  ['a blocked account', sohu({ id: 1, status: 3 }), [choice('{"id":1,"status":3}')], 'blocked'],
  ['no account', sohu(), [first], 'none'],
  ['a visitor', { code: 4_000_000 }, [first], 'rejected'],
  ['an unknown form', { code: 2_000_000, data: { data: [{}] } }, [first], 'unavailable'],
])('Sohu answers with %s', (_what, reply, cookies, outcome) => {
  const reasons: Record<string, string> = {
    verified: 'sohu_creator_verified',
    select: 'sohu_select_creator',
    blocked: 'sohu_creator_unavailable',
    none: 'sohu_no_creator',
    rejected: 'sohu_session_rejected',
    unavailable: 'sohu_check_unavailable',
  }
  expect(inspectSohuAccounts(reply, cookies).reason).toBe(reasons[outcome])
})

test('Sohu names the chosen account', () => {
  const accounts = sohu(
    { id: 2, status: 1, nickName: '别人' },
    { id: 1, status: 1, nickName: '我' },
  )
  expect(sohuNickname(accounts, [first])).toBe('我')
  expect(sohuNickname(accounts, [])).toBeUndefined()
})
