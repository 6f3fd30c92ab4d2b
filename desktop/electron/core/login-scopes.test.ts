import { expect, test } from 'vitest'
import { LoginScopes } from './login-scopes.ts'

const coded = (code: string, message: string) => expect.objectContaining({ code, message })

test('another token ends the former login before its work can go on', () => {
  const ended: string[] = []
  const scopes = new LoginScopes({
    changedMessage: '登录账号已变化',
    onEnd: ({ token }) => ended.push(token),
  })
  const first = scopes.enter(1, 'first-token')
  expect(scopes.enter(1, 'first-token')).toBe(first)
  const otherWindow = scopes.enter(2, 'first-token')

  const second = scopes.enter(1, 'second-token')
  expect(ended).toEqual(['first-token'])
  expect(first.signal.aborted).toBe(true)
  expect(() => scopes.assertCurrent(first)).toThrow(coded('SESSION_CHANGED', '登录账号已变化'))
  scopes.assertCurrent(second)
  scopes.assertCurrent(otherWindow)
})

test('a login belongs to the first user that the service names for it', () => {
  const scopes = new LoginScopes({ changedMessage: '登录账号已变化' })
  const scope = scopes.enter(1, 'some-token')
  scopes.bindOwner(scope, 'owner')
  scopes.bindOwner(scope, 'owner')
  expect(scope.ownerId).toBe('owner')
  expect(() => scopes.bindOwner(scope, 'other')).toThrow(coded('SESSION_CHANGED', '登录身份已变化'))
})

test.each([[undefined], ['1234567'], ['x'.repeat(8193)], ['with a blank']])(
  'the token %s is refused and ends nothing',
  (token) => {
    const scopes = new LoginScopes({ changedMessage: '' })
    const scope = scopes.enter(1, 'some-token')
    expect(() => scopes.enter(1, token)).toThrow(coded('SESSION_EXPIRED', '请重新登录客户端'))
    scopes.assertCurrent(scope)
  },
)
