import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { DEMO_IDS } from '../../../../service/seed/accounts.ts'
import { ConsoleApi } from '../../api/index.ts'
import { ApiError } from '../../api/request.ts'
import { startStandIn } from '../../api/testing/stand-in.ts'
import { asObject } from '../../contracts/readers.ts'
import type { UserRecord } from '../../contracts/accounts/user-record.ts'
import { currentOwner } from '../../session/owner.ts'
import { clearSession, setSession } from '../../session/session-store.ts'
import { allowedFundsActions, buildFundsAttempt } from './funds-attempt.ts'
import { PendingFundsOperation, type PendingFundsOptions } from './pending-funds.ts'

const agent: UserRecord = { id: 'a1', username: 'agent', role: 'agent' }
const user: UserRecord = { id: 'u1', username: 'user', role: 'user', agentId: 'a1' }
const platform: UserRecord = { id: 'p1', username: 'platform', role: 'platform' }

const attempt = buildFundsAttempt(agent, user, {
  action: 'recharge',
  amount: '20.5',
  reason: ' 续费 ',
  expiryDays: 0,
})
const wallet = (userId: string) => ({
  userId,
  asset: 'credit',
  balance: 100,
  heldBalance: 0,
  version: '2',
})
const receipt = {
  ok: true,
  operationId: 'op-1',
  kind: 'transfer',
  asset: 'credit',
  amount: 20.5,
  wallets: [wallet('a1'), wallet('u1')],
}

beforeEach(() => setSession('token', agent))
afterEach(() => {
  vi.unstubAllGlobals()
  sessionStorage.clear()
  localStorage.clear()
})

const open = (
  send: PendingFundsOptions['send'],
  storage: PendingFundsOptions['storage'] = sessionStorage,
) => new PendingFundsOperation({ owner: currentOwner(), storage, send, onChange: () => {} })

const refused = (status: number, code?: string, terminal?: boolean) =>
  new ApiError(status, '余额不足', { code, terminal })

test('an agent gives away its own credit, which the attempt says once and for all', () => {
  expect(attempt).toEqual({
    requestId: expect.stringMatching(/^[\da-f-]{36}$/u),
    actorId: 'a1',
    targetId: 'u1',
    targetName: 'user',
    targetRole: 'user',
    action: 'recharge',
    kind: 'transfer',
    asset: 'credit',
    amount: '20.50',
    reason: '续费',
  })
})

test.each<[string, UserRecord, UserRecord, string[]]>([
  ['an agent, an account of its own', agent, user, ['recharge', 'media-transfer']],
  ['an agent, an account of another agent', agent, { ...user, agentId: 'a2' }, []],
  ['an agent, itself', { ...agent, agentId: 'a1' }, { ...agent, agentId: 'a1' }, []],
  [
    'the operator, itself',
    platform,
    platform,
    ['recharge', 'deduct', 'media-grant', 'media-deduct'],
  ],
])('who may do what: %s', (_case, actor, target, actions) => {
  expect(allowedFundsActions(actor, target)).toEqual(actions)
})

test('an operation is stored before it is sent, and its receipt survives a reload', async () => {
  const send = vi.fn<PendingFundsOptions['send']>(async () => {
    expect(sessionStorage.getItem('vyr-account-funds:a1')).toContain(attempt.requestId)
    return receipt
  })
  await open(send).start(attempt)
  const reloaded = open(send)
  expect(reloaded.view()).toEqual({
    phase: 'succeeded',
    record: { status: 'succeeded', attempt, receipt },
    persistenceError: '',
  })
  await expect(reloaded.start(attempt)).rejects.toThrow('请先确认上一笔资金操作的结果')
  reloaded.clearCompleted()
  expect([reloaded.view().phase, sessionStorage.length]).toEqual(['idle', 0])
  expect(send).toHaveBeenCalledTimes(1)
})

test.each<[string, unknown, string, string]>([
  ['a refusal', refused(409), 'rejected', '余额不足'],
  ['a refusal of the repetition', refused(409, 'IDEMPOTENCY_CONFLICT'), 'uncertain', '余额不足'],
  ['a final one', refused(409, 'IDEMPOTENCY_CONFLICT', true), 'uncertain', '余额不足'],
  ['an ended session', refused(401), 'uncertain', '余额不足'],
  ['a failing service', refused(503), 'uncertain', '服务暂时不可用。'],
  ['no answer', new TypeError('Failed to fetch'), 'uncertain', '网络连接中断，尚未收到操作结果。'],
  [
    'a receipt of one wallet for a transfer',
    { ...receipt, wallets: [wallet('u1')] },
    'uncertain',
    '资金收据无法确认，请核对并重试原操作',
  ],
  [
    'a receipt of other accounts',
    { ...receipt, wallets: [wallet('u1'), wallet('u1')] },
    'uncertain',
    '资金收据的账号与确认目标不一致',
  ],
])('%s leaves the operation %s', async (_case, answer, phase, error) => {
  const operation = open(async () => {
    if (answer instanceof Error) throw answer
    return answer
  })
  await operation.start(attempt)
  expect(operation.view()).toMatchObject({ phase, record: { error } })
})

test('once in doubt, only a receipt ends an operation', async () => {
  void open(() => new Promise(() => {})).start(attempt)
  const send = vi.fn<PendingFundsOptions['send']>(async () => receipt)
  const reloaded = open(send.mockRejectedValueOnce(refused(409)))
  expect(reloaded.view()).toMatchObject({
    phase: 'uncertain',
    record: { error: '上次操作的结果尚未确认，请手动核对并重试原操作。' },
  })
  expect(() => reloaded.clearCompleted()).toThrow('结果尚未确认，请继续核对原操作')
  await reloaded.retry()
  expect(reloaded.view().phase).toBe('uncertain')
  await Promise.all([reloaded.retry(), reloaded.retry()])
  expect(reloaded.view().phase).toBe('succeeded')
  expect(send.mock.calls.map(([sent]) => sent)).toEqual([attempt, attempt])
})

test('money moves once though its receipt was lost and the page loaded again', async () => {
  const service = startStandIn()
  await service.signIn('agent')
  const target = { ...user, id: DEMO_IDS.user, agentId: DEMO_IDS.agent }
  const transfer = buildFundsAttempt({ ...agent, id: DEMO_IDS.agent }, target, {
    action: 'media-transfer',
    amount: '300.50',
    reason: '投放',
  })
  const own = async () => Number(asObject(await ConsoleApi.accountFundsBalance('media')).balance)
  const before = await own()

  service.faults.add('POST /api/media-balance/transfer', { kind: 'reply-lost' })
  await open(ConsoleApi.accountFundsOperation).start(transfer)
  const reloaded = open(ConsoleApi.accountFundsOperation)
  expect(reloaded.view().phase).toBe('uncertain')
  await reloaded.retry()
  expect(reloaded.view()).toMatchObject({
    phase: 'succeeded',
    record: { receipt: { amount: 300.5 } },
  })
  expect(before - (await own())).toBe(300.5)
})

test('nothing is sent that can not be stored', async () => {
  const send = vi.fn<PendingFundsOptions['send']>()
  const full = {
    getItem: () => null,
    removeItem: () => {},
    setItem: () => {
      throw new Error('full')
    },
  }
  await expect(open(send, full).start(attempt)).rejects.toThrow('资金请求尚未发送')
  expect(send).not.toHaveBeenCalled()
})

test('an outcome that arrives after the sign-out is left in doubt', async () => {
  const operation = open(async () => {
    clearSession()
    return receipt
  })
  await operation.start(attempt)
  setSession('token', agent)
  expect(open(async () => receipt).view().phase).toBe('uncertain')
})

test.each([
  ['another amount form', { status: 'pending', attempt: { ...attempt, amount: '20.5' } }],
  ['another owner', { status: 'pending', attempt: { ...attempt, actorId: 'a2' } }],
  [
    'a kind that the action never has',
    { status: 'pending', attempt: { ...attempt, kind: 'deduct' } },
  ],
  ['an unknown outcome', { status: 'done', attempt }],
])('a stored operation with %s blocks new ones and stays as it is', (_case, record) => {
  const stored = JSON.stringify(record)
  sessionStorage.setItem('vyr-account-funds:a1', stored)
  expect(() => open(async () => receipt)).toThrow('无法读取此账号暂存的资金操作')
  expect(sessionStorage.getItem('vyr-account-funds:a1')).toBe(stored)
})
