/*
 * Checks which roles may open a path and which sidebar entries a path lights. The accounts are
 * built with a role and no switches unless a test adds some, so the big table shows the defaults,
 * while the test after it covers what single switches change.
 */
import { expect, test } from 'vitest'
import { ROLES, type Role, type UserRecord } from '../../contracts/accounts/user-record.ts'
import { canOpenPage, isInMenuArea } from './access.ts'

const account = (role: Role, switches: Partial<UserRecord> = {}): UserRecord => ({
  id: 'a1',
  username: 'demo',
  role,
  ...switches,
})

// An empty list means that no role gets in without a switch. The escaped paths follow the decoding
// in `canOpenPage`: "/monitor/%74raining" becomes "/monitor/training", whereas "/monitor/%zz"
// can't be decoded, stays as it is and counts as a task below "/monitor".
test.each<[string, Role[]]>([
  ['/', ['user', 'client', 'platform']],
  ['/profile', ['user', 'client', 'agent', 'partner', 'platform']],
  ['/brand-keywords/k1/generate', ['user']],
  ['/guide', ['user', 'client']],
  ['/studio/works/w1', ['user']],
  ['/content-preview/a1', ['user']],
  ['/monitor/task-1', ['user', 'client']],
  ['/monitor/evaluation', ['user']],
  ['/monitor/plans', ['user']],
  ['/monitor/monthly', ['user', 'agent', 'partner', 'platform']],
  ['/monitor/monthly/', ['user', 'agent', 'partner', 'platform']],
  ['/monitor/training', ['agent', 'partner']],
  ['/monitor/Training', ['agent', 'partner']],
  ['/competitors', ['user']],
  ['/official-media/news', []],
  ['/monitor/%74raining', ['agent', 'partner']],
  ['/monitor/%50lans', ['user']],
  ['/monitor/%zz', ['user', 'client']],
  ['/official-media/progress', ['user']],
  ['/credits', ['user', 'agent', 'partner']],
  ['/settings', ['user', 'agent', 'partner', 'platform']],
  ['/publishing/calendar', ['client']],
  ['/publishing-plans', []],
  ['/operation-logs', ['user', 'client', 'agent', 'partner', 'platform']],
  ['/partner-management', ['agent']],
  ['/agent-management', ['platform']],
  ['/system-config/douyin', ['platform']],
])('%s is open to: %s', (path, roles) => {
  // `filter` keeps the order of `ROLES`, and `toEqual` compares order too, so a row has to name
  // its roles in that order.
  expect(ROLES.filter((role) => canOpenPage(path, account(role)))).toEqual(roles)
})

test('an account’s own switches open and close pages', () => {
  const mediaUser = account('user', { officialMediaEnabled: true })
  expect(canOpenPage('/official-media/news', mediaUser)).toBe(true)
  // The switch removes the history entry from the menu, yet the page stays open through
  // `PAGES_BESIDE_MENU`.
  expect(canOpenPage('/official-media/progress', mediaUser)).toBe(true)
  expect(canOpenPage('/partner-management', account('agent', { allowPartner: false }))).toBe(false)
})

test.each<[Role, string, string[]]>([
  ['user', '/monitor/evaluation/e1', ['/monitor/evaluation']],
  ['user', '/citation-sources', ['/monitor']],
  ['user', '/monitor/task-1', ['/monitor']],
  ['client', '/monitor/task-1', ['/monitor']],
  ['platform', '/system-config/douyin', ['/system-config']],
])('for %s, %s lights %s', (role, path, lit) => {
  // "/" is among the entries to show that it doesn't light for the paths below it.
  const entries = ['/', '/monitor', '/monitor/evaluation', '/system-config']
  expect(entries.filter((entry) => isInMenuArea(role, entry, path))).toEqual(lit)
})
