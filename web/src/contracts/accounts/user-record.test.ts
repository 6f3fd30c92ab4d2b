import { expect, test } from 'vitest'
import { parseLoginReply, parseUserRecord, userDisplayName } from './user-record.ts'

const client = { id: 'c1', username: 'clara', role: 'client' }

test('a user keeps what is known and well typed', () => {
  const reply = {
    ...client,
    displayName: '',
    loginUsername: 'clara@brand',
    remainingDays: '12',
    creditBalance: 0,
    allowWebsite: 'yes',
    passwordHash: 'x',
    platformAccountLimit: 3,
  }
  const user = parseUserRecord(reply)
  expect(user).toStrictEqual({
    ...client,
    displayName: '',
    loginUsername: 'clara@brand',
    creditBalance: 0,
    platformAccountLimit: 3,
  })
  expect(userDisplayName(user!)).toBe('clara@brand')
})

test.each([
  ['an unknown role', { ...client, role: 'admin' }],
  ['an empty name', { ...client, username: '' }],
  ['a missing identifier', { username: 'clara', role: 'client' }],
  ['a list', [client]],
])('%s makes no user', (_what, value) => {
  expect(parseUserRecord(value)).toBeUndefined()
})

test.each([undefined, 0, 101, 2.5, '5'])(
  'a client with the limit %s may bind one account',
  (limit) => {
    expect(parseUserRecord({ ...client, platformAccountLimit: limit })?.platformAccountLimit).toBe(
      1,
    )
  },
)

test('only clients have a limit of accounts', () => {
  const agent = { ...client, role: 'agent' }
  expect(parseUserRecord({ ...agent, platformAccountLimit: 5 })).toStrictEqual(agent)
})

const reply = { token: 't', user: client }
const registration = { id: 'd1', secret: 'A-_9'.repeat(10) + 'abc' }

test('a sign-in may come with a device registration', () => {
  const user = { ...client, platformAccountLimit: 1 }
  expect(parseLoginReply(reply)).toStrictEqual({ token: 't', user })
  expect(parseLoginReply({ ...reply, deviceRegistration: registration })).toStrictEqual({
    token: 't',
    user,
    deviceRegistration: registration,
  })
})

test.each([
  ['no token', { ...reply, token: '' }, '登录响应格式无效'],
  ['no user', { ...reply, user: null }, '登录响应格式无效'],
  ['an empty registration', { ...reply, deviceRegistration: null }, '设备登记响应格式无效'],
  [
    'a secret that is too short',
    { ...reply, deviceRegistration: { id: 'd1', secret: registration.secret.slice(1) } },
    '设备登记响应格式无效',
  ],
])('a sign-in with %s is refused', (_what, value, message) => {
  expect(() => parseLoginReply(value)).toThrow(message)
})
