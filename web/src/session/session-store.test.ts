import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { VyrDesktop } from '#bridge/vyr-desktop.ts'
import type { UserRecord } from '../contracts/accounts/user-record.ts'
import {
  clearSession,
  getSessionToken,
  getSessionUser,
  onSessionChange,
  readLegacyKey,
  readOperatorSession,
  restoreOperatorSession,
  setSession,
  stashOperatorSession,
} from './session-store.ts'

const ada: UserRecord = { id: 'u1', username: 'ada', role: 'user' }
const bea: UserRecord = { id: 'u2', username: 'bea', role: 'agent' }

/** What happened, each with the token that was stored at that moment. */
let happened: string[] = []
let stopListening = () => {}

beforeEach(() => {
  happened = []
  stopListening = onSessionChange((why) => happened.push(`${why} ${getSessionToken()}`))
})

afterEach(() => {
  stopListening()
  delete window.vyrDesktop
  localStorage.clear()
})

test('what is bound to a token ends, here and in the host, before another one is stored', () => {
  setSession('old', ada)
  happened = []
  const facet = (name: string) => ({
    detach: () => {
      happened.push(`detach ${name} ${getSessionToken()}`)
      return Promise.reject(new Error('the host is gone'))
    },
  })
  const bridge = {
    monitor: facet('monitor'),
    auth: facet('auth'),
    diagnostics: facet('diagnostics'),
  }
  window.vyrDesktop = bridge as unknown as VyrDesktop

  setSession('new', ada)

  expect(happened).toEqual([
    'reset old',
    'detach diagnostics old',
    'detach auth old',
    'detach monitor old',
    'updated new',
  ])
})

test('storing the same token again ends nothing', () => {
  setSession('token', ada)
  happened = []
  setSession('token', { ...ada, displayName: 'Ada' })
  expect(happened).toEqual(['updated token'])
  expect(getSessionUser()?.displayName).toBe('Ada')
})

test('keys that an older console left belong to one user', () => {
  setSession('t1', ada)
  localStorage.setItem('vyr_article_key', 'key')
  setSession('t2', ada)
  expect(readLegacyKey('article')).toBe('key')
  setSession('t3', bea)
  expect(readLegacyKey('article')).toBe('')
})

test('an operator who acts as one account after another comes back as the first one', () => {
  setSession('operator', bea)
  stashOperatorSession('operator', bea)
  setSession('acting', ada)
  stashOperatorSession('acting', ada)

  expect(restoreOperatorSession()).toEqual(bea)
  expect([getSessionToken(), getSessionUser()]).toEqual(['operator', bea])
  expect(restoreOperatorSession()).toBeUndefined()
})

test('signing out leaves the operator for the next sign-in to deal with', () => {
  stashOperatorSession('operator', bea)
  setSession('acting', ada)
  happened = []
  clearSession()
  expect(happened).toEqual(['reset acting', 'updated undefined'])
  expect(getSessionUser()).toBeUndefined()
  expect(readOperatorSession()?.token).toBe('operator')
})

test.each(['{broken', 'null', '{"id":"u1","username":"ada","role":"king"}'])(
  'the stored user %s reads as none',
  (stored) => {
    localStorage.setItem('vyr_user', stored)
    expect(getSessionUser()).toBeUndefined()
  },
)

test('another tab that changes the session is noticed, and one that stores a draft is not', () => {
  const listen = vi.fn<(why: string) => void>()
  const stop = onSessionChange(listen)
  window.dispatchEvent(new StorageEvent('storage', { key: 'vyr-manual-draft' }))
  window.dispatchEvent(new StorageEvent('storage', { key: 'vyr_token' }))
  stop()
  window.dispatchEvent(new StorageEvent('storage', { key: 'vyr_token' }))
  expect(listen.mock.calls).toEqual([['storage']])
})
