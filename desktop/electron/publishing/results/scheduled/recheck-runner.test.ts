import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PublishingContext } from '../../publishing-context.ts'
import { publishError } from '../../publishing-error.ts'
import { classifyPendingState, classifyRecheckTerminal } from './recheck-outcomes.ts'
import { PublishingRecheckRunner, type RecheckPorts } from './recheck-runner.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const nextPoll = () => vi.advanceTimersByTimeAsync(60_000)

function running(ports: Partial<RecheckPorts> = {}) {
  const replies: Record<string, unknown> = {
    due: { items: [{ taskId: 'nameless' }, { id: 'a/1', taskId: 't' }] },
    claim: { claimToken: 'token' },
  }
  const asked: string[] = []
  const reports: unknown[] = []
  const login = (scopeId: string): PublishingContext => ({
    ownerId: 'owner',
    scopeId,
    apiBase: '',
    reviewRequired: false,
    assertCurrent: () => {},
    async request(path, options) {
      asked.push(path.replace('/desktop/publish-rechecks/', ''))
      const action = path.split('/').at(-1) ?? ''
      if (action === 'result') reports.push(options?.body)
      if (replies[action] instanceof Error) throw replies[action]
      return replies[action]
    },
  })
  const manager = { updateBlocked: false }
  const runner = new PublishingRecheckRunner({
    manager,
    readiness: async () => true,
    execute: async () => ({ kind: 'rejected' }),
    ...ports,
  })
  runner.attach(login('first'))
  return { runner, manager, login, replies, asked, reports }
}

test('a recheck is taken a minute after signing in, and once only though its report was lost', async () => {
  const { runner, login, replies, asked, reports } = running()
  runner.attach(login('first'))
  replies.result = new Error('lost')
  await vi.advanceTimersByTimeAsync(59_999)
  expect(asked).toEqual([])
  await nextPoll()
  await nextPoll()
  expect(asked).toEqual(['due', 'a%2F1/claim', 'a%2F1/result', 'due'])
  expect(reports).toEqual([
    { claimToken: 'token', outcome: 'completed', state: 'gone', detail: 'platform-removed' },
  ])
})

test.each([
  ['claim', {}],
  ['claim', new Error('refused')],
  ['due', new Error('offline')],
  ['due', { items: 'none' }],
])('after a bad %s (%o) the next poll tries again', async (action, reply) => {
  const { replies, reports } = running()
  const good = replies[action]
  replies[action] = reply
  await nextPoll()
  expect(reports).toEqual([])
  replies[action] = good
  await nextPoll()
  expect(reports).toHaveLength(1)
})

test.each<[string, Partial<RecheckPorts>]>([
  ['the login is not ready', { readiness: async () => false }],
  ['the login cannot be read', { readiness: () => Promise.reject(new Error('vault')) }],
  ['the read fails', { execute: () => Promise.reject(new Error('changed')) }],
])('a recheck is deferred when %s', async (_case, ports) => {
  const { reports } = running(ports)
  await nextPoll()
  expect(reports).toEqual([{ claimToken: 'token', outcome: 'deferred' }])
})

test('waking polls at once, and leaves one timer', async () => {
  const { runner, reports } = running()
  runner.wake()
  runner.wake()
  await vi.advanceTimersByTimeAsync(0)
  expect([reports.length, vi.getTimerCount()]).toEqual([1, 1])
})

test('another login of the user stops the read, which is not reported', async () => {
  const execute = vi.fn<RecheckPorts['execute']>(async (_context, _item, signal) => {
    await new Promise((resolve) => signal.addEventListener('abort', resolve))
    return { kind: 'rejected' }
  })
  const { runner, login, asked } = running({ execute })
  await nextPoll()
  runner.attach(login('second'))
  await nextPoll()
  expect(execute).toHaveResolved()
  expect(asked).toEqual(['due', 'a%2F1/claim', 'due'])
})

test.each<[string, (scene: ReturnType<typeof running>) => unknown]>([
  ['during an update', ({ manager }) => (manager.updateBlocked = true)],
  ['after signing out', ({ runner }) => runner.detach('first')],
  ['after the end', ({ runner, login }) => (runner.dispose(), runner.attach(login('second')))],
])('nothing is asked %s', async (_case, arrange) => {
  const scene = running()
  arrange(scene)
  await nextPoll()
  expect([scene.asked, vi.getTimerCount()]).toEqual([[], 0])
})

const failure = (code: string, diagnostic?: Record<string, unknown>) =>
  publishError(code, '', diagnostic)

test.each([
  [failure('NE_RECHECK_SCRIPTS_OUTDATED'), 'verification', 'deferred'],
  [failure('SH_RECHECK_REJECTED'), undefined, 'rejected'],
  [failure('SH_LOAD_FAILED', { responseStatus: 404 }), undefined, 'public-404'],
  [failure('SH_RECHECK_TIMEOUT'), 'verification', 'challenge'],
  [failure('SH_RECHECK_TIMEOUT'), 'login', 'deferred'],
  [
    failure('CSDN_LOAD_FAILED', { networkCode: 'net::ERR_NAME_NOT_RESOLVED' }),
    undefined,
    'network',
  ],
  [failure('ERR_CERT_DATE_INVALID'), undefined, 'network'],
  [new DOMException('', 'TimeoutError'), undefined, 'network'],
  [failure('CREDENTIAL_CHANGED'), undefined, 'deferred'],
])('failure %# is classified', (error, lastObservation, kind) => {
  expect(classifyRecheckTerminal(error, lastObservation)).toBe(kind)
})

test('only a list without the post says that it is gone', () => {
  const states = ['not-published', 'content-unconfirmed', 'network-wait', 'ambiguous']
  expect(states.map(classifyPendingState)).toEqual([
    'terminal-not-found',
    'content-unconfirmed',
    'deferred',
    'deferred',
  ])
})
