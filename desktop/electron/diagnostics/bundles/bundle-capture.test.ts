import { gunzipSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { collectDiagnosticBundle, type CaptureOptions } from './bundle-capture.ts'

const fetch = async (url: string): Promise<Response> =>
  new Response(`load("${url}?planted")`, { headers: { 'content-type': 'text/javascript' } })

async function capture(snapshot: CaptureOptions['snapshot'], options?: Partial<CaptureOptions>) {
  const bundle = await collectDiagnosticBundle({
    platformKey: 'zhihu',
    fetch,
    snapshot,
    ...options,
  })
  const raw = gunzipSync(Buffer.from(bundle.data.join(''), 'base64')).toString()
  return { text: raw, raw: JSON.parse(raw) as Record<string, unknown> }
}

const documents = (count: number): unknown[] =>
  Array.from({ length: count }, (_, frame) => ({ frame, url: 'about:blank', html: '<p>' }))
const scripts = (count: number): string[] =>
  Array.from({ length: count }, (_, index) => `https://static.zhihu.com/${index}.js`)

test('keeps a page and its scripts, without a secret in any of them', async () => {
  const page = {
    schema: 1,
    documents: [
      {
        frame: 0,
        url: 'https://www.zhihu.com/write?planted#planted',
        html: '<a href="https://www.zhihu.com/?planted">Cookie: a=1; SESSDATA=planted</a>',
        truncated: false,
        text: 'planted',
      },
    ],
    scripts: [
      'https://static.zhihu.com/a.js?token=planted&v=1',
      'https://planted:planted@www.zhihu.com/b.js?planted',
    ],
    omissions: ['canvas', 'Planted text'],
    cookies: 'planted',
  }
  const monitor = { engine: 'qwen' }
  const { text, raw } = await capture(() => page, { pageScripts: { source: 'builtin' }, monitor })
  expect(text).not.toContain('lanted')
  expect(raw).toEqual({
    schema: 1,
    capturedAt: expect.any(String) as string,
    platformKey: 'zhihu',
    pageScripts: { source: 'builtin' },
    monitor,
    documents: [
      {
        frame: 0,
        url: 'https://www.zhihu.com/write',
        html: '<a href="https://www.zhihu.com/">Cookie: "[REDACTED]"</a>',
        truncated: false,
      },
    ],
    resources: expect.arrayContaining([
      {
        url: 'https://static.zhihu.com/a.js?v=1',
        status: 'captured',
        source: 'load("https://static.zhihu.com/a.js")',
        sha256: expect.stringMatching(/^[0-9a-f]{64}$/u) as string,
      },
      { url: 'https://www.zhihu.com/b.js', status: 'not-public-static-script' },
    ]) as unknown,
    omissions: ['canvas'],
    complete: false,
    redacted: true,
  })
})

test.each([
  ['a small page', documents(8), scripts(10), { schema: 1, omissions: [], complete: true }],
  ['many documents', documents(10), [], { schema: 2, omissions: [], complete: true }],
  ['many scripts', documents(1), scripts(33), { schema: 2, omissions: [], complete: true }],
  [
    'more than it may keep',
    documents(70),
    scripts(513),
    {
      schema: 2,
      omissions: ['document-count-limit', 'script-count-limit'],
      documents: { length: 64 },
      resources: { length: 512 },
      complete: false,
    },
  ],
  [
    'documents that are too large together',
    [{ html: 'a'.repeat(33 * 1024 * 1024) }, { html: '' }],
    [],
    { schema: 2, omissions: ['document-memory-budget'], documents: { length: 1 }, complete: false },
  ],
])(
  'captures %s',
  async (_what, pageDocuments, pageScripts, expected) => {
    const page = { schema: 1, documents: pageDocuments, scripts: pageScripts }
    expect((await capture(() => page)).raw).toMatchObject(expected)
  },
  60_000,
)

test.each([
  ['its own reason', () => ({ unavailable: 'snapshot-timeout' }), 'snapshot-timeout'],
  ['a text of the page', () => ({ unavailable: 'Token: planted' }), 'snapshot-unsupported'],
  ['nothing', () => undefined, 'snapshot-unsupported'],
  ['a failure', () => Promise.reject(new Error('the window is gone')), 'page-unavailable'],
])('says what is missing when a page answers with %s', async (_what, snapshot, omission) => {
  expect((await capture(snapshot)).raw).toMatchObject({
    documents: [],
    omissions: [omission],
    complete: false,
  })
})

test('runs two captures at a time and lets sixteen wait', async () => {
  const begun: number[] = []
  let answer = (): void => {}
  const page = new Promise<void>((resolve) => (answer = resolve))
  const caller = new AbortController()
  const captures = Array.from({ length: 18 }, (_, index) =>
    capture(
      () => {
        begun.push(index)
        return page
      },
      index === 2 ? { signal: caller.signal } : {},
    ),
  )
  await expect(capture(() => undefined)).rejects.toMatchObject({
    code: 'BUNDLE_CAPTURE_QUEUE_FULL',
  })
  expect(begun).toEqual([0, 1])

  caller.abort()
  answer()
  const outcomes = await Promise.allSettled(captures)
  expect(outcomes.flatMap(({ status }, index) => (status === 'rejected' ? [index] : []))).toEqual([
    2,
  ])
  expect(begun).toEqual([0, 1, ...Array.from({ length: 15 }, (_, index) => index + 3)])
  await capture(() => undefined)
})
