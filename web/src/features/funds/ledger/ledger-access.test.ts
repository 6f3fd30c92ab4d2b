import { expect, test } from 'vitest'
import { canViewLedgerOf } from './ledger-access.ts'

test.each([
  ['platform', { role: 'agent' }, true],
  ['agent', { role: 'client', agentId: 'me' }, true],
  ['agent', { role: 'client', agentId: 'other' }, false],
  ['partner', { role: 'user', partnerId: 'me' }, true],
  ['partner', { role: 'client', partnerId: 'me' }, false],
  ['user', { role: 'user', id: 'me' }, true],
] as const)('%s and the ledger of %o', (role, target, allowed) => {
  expect(canViewLedgerOf({ id: 'me', role }, { id: 'target', ...target })).toBe(allowed)
})
