import { expect, test } from 'vitest'
import { stepsUntil } from '../session/session-scope.ts'
import { runAttempt, type Attempt, type AttemptRules } from './attempt.ts'
import { ApiError } from './request.ts'

interface Case {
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
async function trace({ mode = 'send', readOnly, read, send, rules, left }: Case): Promise<string> {
  const events: string[] = []
  const page = new AbortController()
  const answer = (name: string, reply: string | Error | undefined) => async () => {
    events.push(name)
    if (left) page.abort()
    if (reply instanceof Error) throw reply
    return reply ?? 'done'
  }
  const outcome = await runAttempt(stepsUntil(page.signal), { key: 'k', readOnly }, mode, {
    keep: (attempt) => void events.push(attempt ? 'keep' : 'forget'),
    read: answer('read', read),
    send: answer('send', send),
    isPending: (_attempt, state) => state === 'pending',
    ...rules,
  }).catch(() => 'fails')
  return [...events, outcome].join(' ')
}

const refusal = (status: number, details = {}) => new ApiError(status, '拒绝', details)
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
])('%s', async (_behaviour, given, events) => {
  expect(await trace(given)).toBe(events)
})

test.each([401, 408, 425, 429])('%i ends no attempt, whatever the page’s rule', async (status) => {
  const rules = { isRefusal: () => true }
  expect(await trace({ send: refusal(status), rules })).toBe('keep send fails')
})
