import { expect, test } from 'vitest'
import type { HttpFetch } from '../../core/http.ts'
import { confirmLogin } from './login-confirmation.ts'

const login = { ownerId: 'owner', token: 'token-of-the-owner' }

test.each<[string, HttpFetch, boolean, string]>([
  ['the service names the owner', async () => Response.json({ id: 'owner' }), true, 'confirmed'],
  [
    'the service names another user',
    async () => Response.json({ id: 'other' }),
    true,
    'session-ended',
  ],
  [
    'the login has ended',
    async () => Response.json({ id: 'owner' }, { status: 401 }),
    true,
    'session-ended',
  ],
  ['the service is away', () => Promise.reject(new TypeError('refused')), true, 'session-ended'],
  ['the window signed out', async () => Response.json({ id: 'owner' }), false, 'session-ended'],
])('%s', async (_name, fetch, isCurrent, expected) => {
  const confirmation = confirmLogin(login, {
    apiBase: 'https://vyr.example',
    fetch,
    isCurrent: () => isCurrent,
  })
  const outcome = await confirmation.then(
    () => 'confirmed',
    (error: Error) => error.message,
  )
  expect(outcome).toBe(expected)
})
