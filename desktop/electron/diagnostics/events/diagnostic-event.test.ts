import { expect, test } from 'vitest'
import { diagnosticEvent } from './diagnostic-event.ts'

const TASK = '0a1b2c3d-0000-4000-8000-00000000abcd'
const DIGEST = 'ab'.repeat(32)
const MIB = 1024 * 1024

const PUBLISHING = {
  kind: 'publishing',
  taskId: TASK,
  platformKey: 'zhihu',
  attempt: 1,
  stage: 'writing',
  code: 'ZH_FILL_FAILED',
}
const OPERATION = {
  kind: 'operation',
  channel: 'publishing',
  action: 'start',
  code: 'JOURNAL_LOST',
}
const MONITORING = { ...OPERATION, channel: 'monitor' }
const ASSISTANCE = { ...OPERATION, action: 'aiAssist', code: 'AI_FALLBACK_FAILED' }
const SIGN_IN = { ...OPERATION, channel: 'platform-auth', code: 'AUTH_NAVIGATION_BLOCKED' }
const TRANSPORT = {
  kind: 'transport',
  channel: 'monitor',
  action: 'start',
  code: 'HTTP_SERVER_ERROR',
}
const STALLED = { kind: 'renderer', code: 'REQUEST_STALLED', source: 'api-stalled' }
const SCRIPT_ERROR = { kind: 'renderer', code: 'TypeError', source: 'window-error' }
const GONE = { kind: 'lifecycle', code: 'RENDERER_PROCESS_GONE' }

const filters = { monitor: ({ engine }: Record<string, unknown>) => (engine ? { engine } : null) }

test.each([
  ['an attempt below the first', { ...PUBLISHING, attempt: 0 }],
  ['a publishing without its task', { ...PUBLISHING, taskId: 'task-1' }],
  ['a code in other than capitals', { ...OPERATION, code: 'Failed' }],
  ['a channel that we do not watch', { ...OPERATION, channel: 'login' }],
  ['an HTTP failure of an unknown sort', { ...TRANSPORT, code: 'HTTP_CLIENT_ERROR' }],
  ['a script error that claims to be a stalled request', { ...STALLED, code: 'TypeError' }],
  ['an unknown kind', { ...OPERATION, kind: 'constructor' }],
  ['a text', 'OPERATION_FAILED'],
])('refuses %s', (_what, input) => {
  expect(diagnosticEvent(input)).toBeNull()
})

test.each([
  [
    'a code that no publishing knows is told in general',
    { ...PUBLISHING, taskId: TASK.toUpperCase(), code: 'ZH_ERROR_42', message: 'text' },
    { ...PUBLISHING, code: 'PUBLISH_OPERATION_FAILED', outcome: 'failure' },
  ],
  [
    'a missing qualification comes before the phase',
    { ...PUBLISHING, code: 'SH_REALNAME_REQUIRED', phase: 'executing' },
    { ...PUBLISHING, code: 'SH_REALNAME_REQUIRED', phase: 'executing', outcome: 'eligibility' },
  ],
  [
    'a window closed by the user leaves the outcome open',
    { ...PUBLISHING, code: 'BJH_WINDOW_CLOSED', phase: 'review' },
    {
      ...PUBLISHING,
      code: 'BJH_WINDOW_CLOSED',
      phase: 'review',
      outcome: 'needs-verification',
    },
  ],
  [
    'an observation is no failure',
    { ...PUBLISHING, details: { observation: true } },
    { ...PUBLISHING, outcome: 'observation', observation: true },
  ],
  [
    'an unknown action becomes "operation"',
    { ...OPERATION, action: 'launch', details: { zoom: 0.25, elapsedMs: 86_400_000 } },
    { ...OPERATION, action: 'operation', zoom: 0.25, elapsedMs: 86_400_000 },
  ],
  [
    'numbers out of bounds are left out',
    {
      ...OPERATION,
      details: { zoom: 0.24, elapsedMs: 86_400_001, recoveryAttempts: 3, width: 1.5 },
    },
    OPERATION,
  ],
  [
    'a route of the host keeps its path',
    { ...TRANSPORT, status: 502, path: '/api/desktop/publish-queue/:id/claim' },
    { ...TRANSPORT, status: 502, path: '/api/desktop/publish-queue/:id/claim' },
  ],
  [
    'a route of the console tells the host nothing',
    { ...TRANSPORT, status: 404, path: '/api/monitor-tasks/:id' },
    { ...TRANSPORT, path: '/api/:route' },
  ],
  [
    'a stalled request of the console keeps it',
    { ...STALLED, path: '/api/monitor-tasks/:id', method: 'GET' },
    { ...STALLED, path: '/api/monitor-tasks/:id', method: 'GET' },
  ],
  [
    'a script error has a place in a script, but no request',
    { ...SCRIPT_ERROR, path: '/api/articles', method: 'GET', asset: '/assets/index-1.js', line: 3 },
    { ...SCRIPT_ERROR, asset: '/assets/index-1.js', line: 3 },
  ],
  [
    'the lowest exit code there is',
    { ...GONE, exitCode: -2_147_483_648 },
    { ...GONE, exitCode: -2_147_483_648 },
  ],
  [
    'an exception of the host is told by its kind and place',
    { ...GONE, code: 'HOST_EXCEPTION', failure: 'TypeError', line: 7, message: 'secret' },
    { ...GONE, code: 'HOST_EXCEPTION', failure: 'TypeError', line: 7 },
  ],
  ['an exit code that cannot be', { ...GONE, exitCode: 2_147_483_649 }, GONE],
  [
    'a refused navigation is told by its origin',
    { ...SIGN_IN, details: { blockedOrigin: 'HTTPS://Login.Example:8443/', errorCode: -3 } },
    { ...SIGN_IN, blockedOrigin: 'https://login.example:8443', errorCode: -3 },
  ],
  [
    "a control's selector on one line",
    { ...ASSISTANCE, details: { aiSelector: ' button\r\n.send ', aiVerdict: 'act' } },
    { ...ASSISTANCE, aiVerdict: 'act', aiSelector: 'button  .send' },
  ],
  [
    'a WeChat article is told by its four names',
    {
      ...PUBLISHING,
      platformKey: 'wechat_mp',
      details: {
        publicArticle: {
          kind: 'wechat-query',
          biz: 'MzA4NDI3Nw==',
          mid: '265',
          idx: '1',
          sn: 'a'.repeat(16),
        },
      },
    },
    {
      ...PUBLISHING,
      platformKey: 'wechat_mp',
      code: 'ZH_FILL_FAILED',
      outcome: 'failure',
      publicUrl: `https://mp.weixin.qq.com/s?__biz=MzA4NDI3Nw%3D%3D&mid=265&idx=1&sn=${'a'.repeat(16)}`,
      publicArticle: {
        kind: 'wechat-query',
        biz: 'MzA4NDI3Nw==',
        mid: '265',
        idx: '1',
        sn: 'a'.repeat(16),
      },
    },
  ],
])('%s', (_behaviour, input, event) => {
  expect(diagnosticEvent(input)).toEqual(event)
})

test.each([
  ['a publishing', PUBLISHING, 2, 100, true],
  ['a publishing, in the small form', PUBLISHING, 1, 13, false],
  ['a publishing, larger than any', PUBLISHING, 2, 200, false],
  ["an engine's window", { ...MONITORING, engine: 'qwen' }, 2, 100, true],
  ['monitoring without a window', MONITORING, 2, 1, false],
  ['the AI assistance', ASSISTANCE, 2, 12, true],
  ['the AI assistance, larger than it may be', ASSISTANCE, 2, 13, false],
])('names the page bundle of %s', (_what, input, schema, size, named) => {
  const name = { schema, sha256: DIGEST, rawBytes: size * MIB }
  const event = diagnosticEvent({ ...input, pageBundle: { ...name, data: ['H4sI'] } }, filters)
  expect(event?.pageBundle).toEqual(named ? name : undefined)
})

test('tells nothing that was planted, whichever member holds it', () => {
  const planted = [
    'planted',
    'SESSDATA=planted; path=/',
    'Bearer planted',
    'https://zhuanlan.zhihu.com/p/123456?token=planted#planted',
    'https://planted:planted@zhuanlan.zhihu.com/p/123456',
    '/home/planted/vyr',
  ]
  const inputs = [
    PUBLISHING,
    OPERATION,
    MONITORING,
    SIGN_IN,
    TRANSPORT,
    STALLED,
    SCRIPT_ERROR,
    GONE,
  ]
  for (const value of planted.flatMap((text) => [
    text,
    [text],
    { schema: 1, kind: text, url: text },
  ])) {
    for (const input of inputs) {
      // Answers for every member that anybody may ask for.
      const everywhere = new Proxy<Record<string, unknown>>(input, {
        get: (known, name) => (name in known ? known[name as string] : value),
      })
      const event = diagnosticEvent({ ...input, details: everywhere })
      expect(event).toMatchObject({ kind: input.kind })
      expect(JSON.stringify(event)).not.toContain('planted')
      expect(JSON.stringify(diagnosticEvent(everywhere))).not.toContain('planted')
    }
  }
})

test('a page can give names that no address can hold', () => {
  const publicArticle = { kind: 'wechat-query', biz: '\uD800', mid: '265', idx: '1', sn: 'a' }
  const input = { ...PUBLISHING, platformKey: 'wechat_mp', details: { publicArticle } }
  expect(diagnosticEvent(input)).not.toHaveProperty('publicUrl')
})

test('equal reports have equal texts, in whatever order they come', () => {
  const details = { reason: 'editor', zoom: 1, commandId: TASK, observation: true }
  const reversed = Object.fromEntries(Object.entries(details).toReversed())
  const text = JSON.stringify(diagnosticEvent({ ...PUBLISHING, details }))
  expect(JSON.stringify(diagnosticEvent({ details: reversed, ...PUBLISHING }))).toBe(text)
  // Read back from the outbox, a record must stay the same.
  expect(JSON.stringify(diagnosticEvent(JSON.parse(text)))).toBe(text)
})
