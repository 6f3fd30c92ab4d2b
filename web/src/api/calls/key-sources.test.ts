/*
 * Covers how a key left in the browser's storage is saved to the account before the key settings
 * are read, and when the stored copy may go. `signIn` sets up a session and a stored key,
 * `answerSaves` lets a save fail while reads succeed, and the recorded request lines show what was
 * sent and in which order. The last table checks the status text.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { Role } from '../../contracts/accounts/user-record.ts'
import { readLegacyKey, setSession } from '../../session/session-store.ts'
import {
  keySourceStatusText,
  loadArticleSourceSettings,
  loadMonitorSourceSettings,
} from './key-sources.ts'
import { recordRequests } from '../testing/sent-requests.ts'

const SAVE = 'PUT /api/desktop/article-settings'
const READ = 'GET /api/desktop/article-settings'
const settings = { configured: true, source: 'saved', articleApiKeyPrefix: 'vyrak_' }

// Storage outlives a test, and a key left there could trigger a save in the next one.
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

/** Signs in where an older console has left an article key. Nobody else has the same token. */
function signIn(role: Role = 'client'): void {
  setSession(crypto.randomUUID(), { id: 'u1', username: 'ada', role })
  localStorage.setItem('vyr_article_key', 'vyrak_1')
}

/** Answers reads with the settings and saves with `reply`. */
function answerSaves(reply: () => Response) {
  return recordRequests(({ line }) => (line === SAVE ? reply() : Response.json(settings)))
}

test('a key in the browser moves to the account once, also when two pages need it', async () => {
  signIn()
  const requests = answerSaves(() => Response.json(settings))
  await Promise.all([loadArticleSourceSettings(), loadArticleSourceSettings()])
  // Two loads at once share a single save, and both reads come after it.
  expect(requests.map(({ line }) => line)).toEqual([SAVE, READ, READ])
  expect(requests[0]?.body).toBe('{"key":"vyrak_1"}')
  expect(readLegacyKey('article')).toBe('')
})

// The boolean says whether the key must survive. Only the 409 drops it; 408, 425, 429, 503 and a
// reply that can't be read keep it for a later try.
test.each([
  ['refused for good', () => new Response('', { status: 409 }), false],
  ['not now: too many requests', () => new Response('', { status: 429 }), true],
  ['not now: took too long', () => new Response('', { status: 408 }), true],
  ['not now: too early', () => new Response('', { status: 425 }), true],
  ['service down', () => new Response('', { status: 503 }), true],
  ['an unreadable reply', () => Response.json({}), true],
])(
  'a save that fails (%s) loses the only copy only if it is useless',
  async (_why, reply, kept) => {
    signIn()
    const requests = answerSaves(reply)
    expect(await loadArticleSourceSettings()).toMatchObject(settings)
    expect(readLegacyKey('article')).toBe(kept ? 'vyrak_1' : '')
    await loadArticleSourceSettings()
    // A kept key is sent again by the second load, which makes two saves; a dropped one leaves
    // nothing to send, so the first save stays the only one.
    expect(requests.filter(({ line }) => line === SAVE)).toHaveLength(kept ? 2 : 1)
  },
)

test('nobody but a client has a place for the key', async () => {
  signIn('user')
  const requests = answerSaves(() => Response.json(settings))
  await loadArticleSourceSettings()
  expect(requests.map(({ line }) => line)).toEqual([READ])
  expect(readLegacyKey('article')).toBe('vyrak_1')
})

test('monitor keys have settings of their own', async () => {
  signIn()
  localStorage.setItem('vyr_monitor_key', 'vyrmk_1')
  const requests = recordRequests(() => Response.json({ configured: true, source: 'saved' }))
  await loadMonitorSourceSettings()
  expect(requests.map(({ line }) => line)).toEqual([
    'PUT /api/desktop/monitor-settings',
    'GET /api/desktop/monitor-settings',
  ])
  // Only the monitor key is moved; the article key that `signIn` stored must be untouched.
  expect([readLegacyKey('article'), readLegacyKey('monitor')]).toEqual(['vyrak_1', ''])
})

// The first row shows that `identity` wins over `unavailable`; for a saved key `unavailable`
// decides the text.
test.each([
  ['已关联网页账号', { source: 'identity', configured: true, unavailable: true }],
  ['API已失效', { source: 'saved', configured: true, unavailable: true }],
  ['API已配置', { source: 'saved', configured: true }],
  ['API未配置', { source: 'none', configured: false }],
] as const)('the status reads %s', (text, source) => {
  expect(keySourceStatusText({ ...source, lastUsedAt: '', monitorApiKeyPrefix: '' })).toBe(text)
})
