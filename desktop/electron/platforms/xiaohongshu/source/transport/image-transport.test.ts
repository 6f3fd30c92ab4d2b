import { EventEmitter } from 'node:events'
import type { WebContents } from 'electron'
import { expect, test } from 'vitest'
import { attachXiaohongshuImageTransport } from './image-transport.ts'
import {
  createXiaohongshuPreviewReporter,
  describeXiaohongshuPreviewFailure,
} from './preview-diagnostics.ts'

const PERMIT = 'GET https://creator.xiaohongshu.com/api/media/v1/upload/creator/permit'
const UPLOAD = 'PUT https://ros-upload.xiaohongshu.com/secret?sign=secret'
const PREVIEW = 'GET https://ros-preview.xhscdn.com/secret'

/** A request's line, and its status or error. Without either it stays in flight. */
type Exchange = [line: string, outcome?: number | string]

async function observedPage() {
  const connection = Object.assign(new EventEmitter(), {
    isAttached: () => true,
    sendCommand: async () => ({}),
  })
  const page = Object.assign(new EventEmitter(), { debugger: connection, isDestroyed: () => false })
  const transport = await attachXiaohongshuImageTransport(page as unknown as WebContents)
  let requests = 0
  const tell = (name: string, event: object) =>
    connection.emit('message', {}, `Network.${name}`, { requestId: `secret${requests}`, ...event })
  const exchange = (...[line, outcome]: Exchange) => {
    const [method, url] = line.split(' ')
    requests += 1
    tell('requestWillBeSent', {
      type: line === PREVIEW ? 'Image' : 'XHR',
      request: { method, url },
    })
    if (typeof outcome === 'string') tell('loadingFailed', { errorText: outcome })
    if (typeof outcome !== 'number') return
    tell('responseReceived', {
      response: { status: outcome, mimeType: 'text/html; charset=utf-8' },
    })
    tell('loadingFinished', {})
  }
  return { page, transport, tell, exchange }
}

test.each<[string, Exchange[]]>([
  ['not-observed', [['GET https://ros-upload.xiaohongshu.com/secret', 200]]],
  ['permit-errors-observed', [[PERMIT, 403]]],
  ['upload-pending', [[PERMIT, 200], [UPLOAD]]],
  ['upload-errors-observed', [[UPLOAD, 'net::secret']]],
  ['upload-http-completed', [[UPLOAD, 200]]],
  ['measurement-only', [['PUT https://ros-upload.xiaohongshu.com/', 200]]],
  ['unknown-endpoint-http-completed', [['PUT https://secret.example/file', 200]]],
  ['coverage-incomplete', Array.from({ length: 33 }, () => [UPLOAD, 200])],
])('the stage %s is told without any address', async (stage, exchanges) => {
  const { transport, exchange } = await observedPage()
  transport.beginAttempt()
  for (const request of exchanges) exchange(...request)
  expect(transport.snapshot().stage).toBe(stage)
  expect(JSON.stringify(transport.snapshot())).not.toContain('secret')
})

test('a redirect stays with the image under which it began, and only four images are kept', async () => {
  const { transport, tell, exchange } = await observedPage()
  transport.beginAttempt()
  transport.beginAttempt()
  exchange(UPLOAD)
  for (let image = 0; image < 3; image++) transport.beginAttempt()
  tell('requestWillBeSent', { redirectResponse: { status: 307 } })

  const { droppedAttempts, attempts } = transport.snapshot()
  expect([droppedAttempts, attempts[0]]).toMatchObject([
    1,
    { ordinal: 2, unmatchedRedirects: 1, requests: [{ state: 'redirected', status: 307 }] },
  ])
})

test("a refused preview is a hint until its document goes, and can't flood the log", async () => {
  const { page, transport, exchange } = await observedPage()
  const lines: string[] = []
  const { report } = createXiaohongshuPreviewReporter(
    () => transport.previewSnapshot(),
    (line) => lines.push(line),
  )
  for (let image = 0; image < 20; image++) {
    exchange(PREVIEW, 403)
    report()
  }
  expect(describeXiaohongshuPreviewFailure(report(true))).toContain('HTTP 403（返回了网页内容）')
  expect(lines).toHaveLength(13)
  expect(lines.join()).not.toContain('secret')

  page.emit('did-start-navigation', { isMainFrame: true, isSameDocument: false })
  expect(describeXiaohongshuPreviewFailure(report())).toBe('')
})
