import { createHash } from 'node:crypto'
import { gzipSync } from 'node:zlib'
import { beforeEach, expect, test } from 'vitest'
import { createDemoService, type DemoService } from '../../app.ts'
import { call, signIn } from '../../testing.ts'

const sha256 = (content: string | Buffer) => createHash('sha256').update(content).digest('hex')

let service: DemoService
let token: string
let logId: string
beforeEach(async () => {
  service = createDemoService()
  ;({ token } = await signIn(service, 'client'))
  logId = await report()
})

async function report(): Promise<string> {
  const body = {
    clientEventId: '0b0e4c1e-5a55-4c8e-9d58-3f6f0c7d1a20',
    category: 'publishing',
    description: '发布失败',
    errorSummary: '发布失败',
    logContent: '{}',
    clientInfo: {},
    source: 'desktop',
  }
  return String((await call(service, 'POST', '/api/error-logs', { token, body })).body.id)
}

const raw = Buffer.from(JSON.stringify({ complete: true, documents: ['<p>净水器</p>'] }))
const data = gzipSync(raw).toString('base64')
const transfer = { encoding: 'gzip-base64', sha256: sha256(raw), rawBytes: raw.length }
const upload = (body: object) =>
  call(service, 'POST', `/api/error-logs/${logId}/bundle`, { token, body })

test('a report that is sent again is the same report', async () => {
  expect(await report()).toBe(logId)
})

test('a page diagnostic arrives in parts, goes on where it stopped and can be read back', async () => {
  const half = Math.ceil(data.length / 8) * 4
  const parts = [data.slice(0, half), data.slice(half)]
  const large = { schema: 2, ...transfer, encodedBytes: data.length, partCount: parts.length }
  const sendPart = (index: number) => {
    const part = parts[index]!
    return upload({ ...large, action: 'part', index, data: part, partSha256: sha256(part) })
  }
  await sendPart(0)
  const status = await upload({ ...large, action: 'status' })
  expect(status.body).toMatchObject({ nextPart: 1, uploaded: false })
  expect((await upload({ ...large, action: 'commit' })).status).toBe(409)
  await sendPart(1)
  const committed = await upload({ ...large, action: 'commit' })
  expect(committed.body).toMatchObject({ nextPart: 2, uploaded: true, sourceSha256: sha256(raw) })

  const bundle = await call(service, 'GET', `/api/error-logs/${logId}/bundle`, { token })
  expect(bundle.body).toEqual({ data, complete: true })
})

test('a diagnostic that is not what it claims to be is refused', async () => {
  const other = gzipSync('{"complete":true}').toString('base64')
  expect((await upload({ schema: 1, ...transfer, data: other })).status).toBe(422)
  const text = Buffer.from('<html>')
  const page = {
    sha256: sha256(text),
    rawBytes: text.length,
    data: gzipSync(text).toString('base64'),
  }
  expect((await upload({ schema: 1, ...transfer, ...page })).status).toBe(422)
  expect((await upload({ schema: 1, ...transfer, data })).status).toBe(200)
})

test('only the platform sees and handles the logs of others, one handler at a time', async () => {
  const path = `/api/error-logs/${logId}`
  const other = await signIn(service, 'user')
  expect((await call(service, 'GET', path, other)).status).toBe(404)
  const platform = await signIn(service, 'platform')
  const body = { status: 'resolved', resolutionNote: '已修复', version: 1 }
  const handled = await call(service, 'PATCH', path, { token: platform.token, body })
  expect(handled.body).toMatchObject({ status: 'resolved', version: 2 })
  expect((await call(service, 'PATCH', path, { token: platform.token, body })).status).toBe(409)
})
