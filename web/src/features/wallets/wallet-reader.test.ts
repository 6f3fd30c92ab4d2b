import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ApiError } from '../../api/request.ts'
import { currentOwner } from '../../session/owner.ts'
import { setSession } from '../../session/session-store.ts'
import { WalletReader, type WalletReaderOptions } from './wallet-reader.ts'

const signIn = (id: string) => setSession(`token-of-${id}`, { id, username: id, role: 'user' })

beforeEach(() => signIn('u1'))
afterEach(() => localStorage.clear())

const wallet = (balance: number, version = '1') => ({
  userId: 'u1',
  asset: 'credit' as const,
  balance,
  heldBalance: 0,
  version,
})

function openReader(load: WalletReaderOptions['load'], now?: () => number) {
  return new WalletReader({ owner: currentOwner(), load, now, onChange: () => {} })
}

test('everybody who asks within half a minute shares one request', async () => {
  let time = 0
  const load = vi.fn<WalletReaderOptions['load']>(async () => wallet(5))
  const reader = openReader(load, () => time)
  await Promise.all([reader.read('credit'), reader.read('credit')])
  time = 29_999
  await reader.read('credit')
  expect(load).toHaveBeenCalledTimes(1)
  time = 30_000
  await reader.read('credit')
  expect(load).toHaveBeenCalledTimes(2)
})

test('a forced reading replaces the one under way, whose late reply changes nothing', async () => {
  const replies: ((reply: unknown) => void)[] = []
  const reader = openReader(() => new Promise((resolve) => replies.push(resolve)))
  const first = reader.read('credit')
  await vi.waitFor(() => expect(replies).toHaveLength(1))
  const second = reader.read('credit', true)
  await vi.waitFor(() => expect(replies).toHaveLength(2))
  replies[1]?.(wallet(8, '2'))
  replies[0]?.(wallet(5))
  await expect(first).rejects.toThrow('余额所属会话已结束')
  await expect(second).resolves.toEqual(wallet(8, '2'))
  expect(reader.view().credit).toEqual({ data: wallet(8, '2'), loading: false, error: '' })
})

test.each([
  ['an earlier version', wallet(5, '9'), '余额版本无法确认，请重新刷新'],
  ['another balance of the same version', wallet(5, '10'), '余额版本无法确认，请重新刷新'],
  [
    'the wallet of somebody else',
    { ...wallet(7, '11'), userId: 'u2' },
    '余额响应无法确认，请重新加载',
  ],
  ['an impossible balance', wallet(-1, '11'), '金额须为普通十进制数字，最多保留两位小数'],
  ['no answer', new TypeError('Failed to fetch'), '余额读取失败，请重试'],
  ['a proxy’s page', new ApiError(502, '<html>'), '余额读取失败，请重试'],
])('%s is not shown', async (_case, reply, error) => {
  const load = vi.fn<WalletReaderOptions['load']>(async () => {
    if (reply instanceof Error) throw reply
    return reply
  })
  const reader = openReader(load.mockResolvedValueOnce(wallet(7, '10')))
  await reader.refresh(['credit'])
  await reader.refresh(['credit'], true)
  expect(reader.view().credit).toEqual({ data: null, loading: false, error })
})

test('a balance that arrives after another account signed in is dropped', async () => {
  const reader = openReader(async () => {
    signIn('u2')
    return wallet(5)
  })
  await expect(reader.read('credit')).rejects.toThrow('余额所属会话已结束')
  expect(reader.view().credit.data).toBeNull()
})
