import { expect, test } from 'vitest'
import { newRequestId } from '../domain/request-id.ts'
import { stepsUntil } from '../session/session-scope.ts'
import { runAttempt, type Attempt, type AttemptRules } from './attempt.ts'
import { ApiError } from './request.ts'

interface Case {
  key?: string
  mode?: Parameters<typeof runAttempt>[2]
  readOnly?: boolean
  /** The state that the service answers with, or how it fails. */
  read?: string | Error
  send?: string | Error
  rules?: Partial<AttemptRules<Attempt, string>>
  /** The page is left while the service answers. */
  left?: boolean
}

/** Everything that happened, in its order. */
async function trace(given: Case): Promise<string> {
  const { key = 'k', mode = 'send', readOnly, read, send, rules, left } = given
  const events: string[] = []
  const page = new AbortController()
  const answer = (name: string, reply: string | Error | undefined) => async () => {
    events.push(name)
    if (left) page.abort()
    if (reply instanceof Error) throw reply
    return reply ?? 'done'
  }
  const outcome = await runAttempt(stepsUntil(page.signal), { key, readOnly }, mode, {
    keep: (attempt) => void events.push(attempt ? 'keep' : 'forget'),
    read: answer('read', read),
    send: answer('send', send),
    isPending: (_attempt, state) => state === 'pending',
    ...rules,
  }).catch(() => 'fails')
  return [...events, outcome].join(' ')
}

const refusal = (status: number, details = {}) => new ApiError(status, '拒绝', details)
const PAGE = new ApiError(403, '<html>')
const fail = () => {
  throw new Error('no')
}

test.each<[string, Case, string]>([
  ['a final state ends the attempt', {}, 'keep send forget done'],
  ['a pending one keeps it', { send: 'pending' }, 'keep send pending'],
  ['what can’t be stored is not sent', { rules: { keep: fail } }, 'fails'],
  ['a known request is not sent again', { mode: 'recover' }, 'keep read forget done'],
  ['an unknown one is', { mode: 'recover', read: refusal(404) }, 'keep read send forget done'],
  ['a failed look sends nothing', { mode: 'recover', read: refusal(500) }, 'keep read fails'],
  ['a poll never sends', { mode: 'read', read: refusal(404) }, 'read fails'],
  ['nor does a read-only attempt', { readOnly: true, read: refusal(404) }, 'keep read fails'],
  ['another request’s reply ends nothing', { rules: { isPending: fail } }, 'keep send fails'],
  ['nor does a reply after leaving', { left: true }, 'keep send fails'],
  ['nor a refusal after leaving', { left: true, send: refusal(402) }, 'keep send fails'],
  ['a lost reply keeps it', { send: new TypeError('Failed to fetch') }, 'keep send fails'],
  ['a failing service too', { send: refusal(500) }, 'keep send fails'],
  ['and a known key', { send: refusal(409, { code: 'IDEMPOTENCY_CONFLICT' }) }, 'keep send fails'],
  ['a refusal ends it', { send: refusal(402) }, 'keep send forget fails'],
  ['so does a final failure', { send: refusal(502, { terminal: true }) }, 'keep send forget fails'],
  ['what a proxy refuses may have arrived', { send: PAGE }, 'keep send read forget done'],
  ['or not', { send: PAGE, read: refusal(404) }, 'keep send read forget fails'],
  ['or nobody can tell', { send: PAGE, read: PAGE }, 'keep send read fails'],
])('%s', async (_behaviour, given, events) => {
  expect(await trace(given)).toBe(events)
})

test.each([401, 408, 425, 429])('%i ends no attempt, whatever the page’s rule', async (status) => {
  const rules = { isRefusal: () => true }
  expect(await trace({ send: refusal(status), rules })).toBe('keep send fails')
})

test.each(['<html>', 'error code: 1020', 'Forbidden'])(
  'a proxy’s "%s" ends what can’t be read back only if nothing was sent before',
  async (message) => {
    const send = new ApiError(403, message)
    const given = { key: newRequestId(), send, rules: { read: undefined } }
    expect(await trace(given)).toBe('keep send forget fails')
    expect(await trace(given)).toBe('keep send fails')
    // From before a reload.
    expect(await trace({ ...given, key: 'k' })).toBe('keep send fails')
  },
)
