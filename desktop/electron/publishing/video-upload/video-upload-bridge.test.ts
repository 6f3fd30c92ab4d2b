import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { appendFileSync, rmSync, truncateSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import type { IpcMain, IpcMainInvokeEvent } from 'electron'
import { expect, onTestFinished, test } from 'vitest'
import { openDirectly } from '../../core/connection-testing.ts'
import { temporaryFolder } from '../../core/testing.ts'
import { requestOver } from './video-request.ts'
import { registerVideoUploadBridge } from './video-upload-bridge.ts'

const VIDEO = randomBytes(3 * 256 * 1024)
const PATH = '/api/videos/uploads/u-1/content'
const BUCKET = 'https://videos.oss-cn-hangzhou.aliyuncs.com/a.mp4?x-oss-signature=s'
const MP4 = { 'Content-Type': 'video/mp4' }
const CANCELLED = { ok: false, code: 'ABORTED', message: '视频上传已取消' }

const session = (mode: string, url: string, headers: object = MP4) => ({
  prepared: { mode, upload: { method: 'PUT', url, headers } },
})
const direct = (url = BUCKET, headers?: object) => session('oss-direct', url, headers)

type Answer = (request: IncomingMessage, response: ServerResponse) => void

const afterBody =
  (status: number, body = ''): Answer =>
  (incoming, response) =>
    incoming.on('end', () => response.writeHead(status, { location: '/elsewhere' }).end(body))

/** The channel, with one server on loopback in the place of every target. */
async function setUp(
  answer = afterBody(200),
  { onOpen = (_path: string) => {}, timeout = 0 } = {},
) {
  const folder = temporaryFolder()
  const localPath = join(folder, 'a.mp4')
  await writeFile(localPath, VIDEO)

  const arrived: { headers: object; body: Promise<Buffer | 'broken off'> }[] = []
  const server = createServer((incoming, response) => {
    const { host: _host, connection: _connection, ...headers } = incoming.headers
    arrived.push({ headers, body: buffer(incoming).catch(() => 'broken off') })
    answer(incoming, response)
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo

  let handler: Parameters<IpcMain['handle']>[1] | undefined
  const opened: string[] = []
  const bridge = registerVideoUploadBridge({
    ipc: {
      handle: (_name, given) => (handler = given),
      removeHandler: () => (handler = undefined),
    },
    allowedSenders: new Set([1, 11]),
    devUrl: undefined,
    apiBase: 'https://service.example',
    openRequest(url, options) {
      opened.push(url.href)
      onOpen(localPath)
      const local = new URL(url.pathname, `http://127.0.0.1:${port}`)
      return requestOver(openDirectly, local, { ...options, ...(timeout && { timeout }) })
    },
  })
  onTestFinished(async () => {
    bridge.dispose()
    server.close().closeAllConnections()
  })

  const progress: unknown[] = []
  const call = (value: unknown, id = 1): Promise<unknown> => {
    const mainFrame = { url: 'vyr://app/videos' }
    const send = (_channel: string, event: unknown) => progress.push(event)
    const sender = { id, mainFrame, isDestroyed: () => false, send }
    return handler?.({ sender, senderFrame: mainFrame } as unknown as IpcMainInvokeEvent, value)
  }
  const usual = { action: 'upload', operationId: 'operation', token: 'the-token', localPath }
  const upload = (changes: object = {}, id?: number) =>
    call({ ...usual, expectedBytes: VIDEO.length, ...session('local', PATH), ...changes }, id)
  return { bridge, call, upload, opened, arrived, progress }
}

test.each([
  ['from its file', {}],
  ['from its bytes', { localPath: '', bytes: VIDEO }],
])('a video goes to the service %s, with progress from nothing to all', async (_how, source) => {
  const { upload, opened, arrived, progress } = await setUp()
  expect(await upload(source)).toEqual({ ok: true, status: 200 })
  expect(opened).toEqual([`https://service.example${PATH}`])
  expect(arrived[0]?.headers).toEqual({
    authorization: 'Bearer the-token',
    'x-vyr-client': 'desktop',
    'content-type': 'video/mp4',
    'content-length': String(VIDEO.length),
  })
  expect(VIDEO.equals((await arrived[0]?.body) as Buffer)).toBe(true)
  const at = (loaded: number) => ({ operationId: 'operation', loaded, total: VIDEO.length })
  expect([progress[0], progress.at(-1)]).toEqual([at(0), at(VIDEO.length)])
})

test("the storage gets no token, and of the session's headers only the signed ones", async () => {
  const { upload, opened, arrived } = await setUp()
  const headers = {
    'content-type': ' VIDEO/WebM ',
    'x-oss-object-acl': 'public-read',
    'x-oss-forbid-overwrite': 'true',
    Cookie: 'a=b',
  }
  expect(await upload(direct(BUCKET, headers))).toEqual({ ok: true, status: 200 })
  expect(opened).toEqual([BUCKET])
  expect(arrived[0]?.headers).toEqual({
    'content-type': 'video/webm',
    'content-length': String(VIDEO.length),
    'x-oss-forbid-overwrite': 'true',
  })
})

const INLINE_TOO_LARGE = 64 * 1024 * 1024 + 1

test.each<[string, object, string]>([
  ['a short operation id', { operationId: 'short' }, 'INVALID_REQUEST'],
  ['an unknown action', { action: 'download' }, 'INVALID_REQUEST'],
  ['a fraction of a byte', { expectedBytes: 1.5 }, 'VIDEO_SIZE_INVALID'],
  ['one byte over 500 MiB', { expectedBytes: 524_288_001 }, 'VIDEO_SIZE_INVALID'],
  ['500 MiB that the file has not', { expectedBytes: 524_288_000 }, 'VIDEO_SIZE_MISMATCH'],
  ['no session', { prepared: null }, 'INVALID_UPLOAD_TARGET'],
  ['another mode', session('ftp', PATH), 'INVALID_UPLOAD_TARGET'],
  [
    'QuickTime',
    session('ftp', PATH, { 'Content-Type': 'video/quicktime' }),
    'VIDEO_UNSUPPORTED_MIME',
  ],
  ['a token with a blank', { token: 'the token' }, 'SESSION_EXPIRED'],
  ['a path to another host', session('local', `//evil.example${PATH}`), 'INVALID_UPLOAD_TARGET'],
  ['a longer path', session('local', `${PATH}/../../../auth`), 'INVALID_UPLOAD_TARGET'],
  [
    'a look-alike of the storage',
    direct(BUCKET.replace('.com', '.com.evil.example')),
    'INVALID_UPLOAD_TARGET',
  ],
  ['a host that is no bucket', direct(BUCKET.replace('oss-cn', 'ecs-cn')), 'INVALID_UPLOAD_TARGET'],
  ['plain HTTP', direct(BUCKET.replace('https', 'http')), 'INVALID_UPLOAD_TARGET'],
  ['another port', direct(BUCKET.replace('.com', '.com:8443')), 'INVALID_UPLOAD_TARGET'],
  ['a fragment', direct(`${BUCKET}#a`), 'INVALID_UPLOAD_TARGET'],
  ['no signature', direct(BUCKET.replace('x-oss-', '')), 'INVALID_UPLOAD_TARGET'],
  ['a file that has gone', { localPath: '/nowhere/a.mp4' }, 'VIDEO_FILE_UNREADABLE'],
  ['bytes of another size', { localPath: '', bytes: VIDEO.subarray(1) }, 'VIDEO_FILE_PATH_MISSING'],
  [
    'too many bytes',
    { localPath: '', bytes: new Uint8Array(INLINE_TOO_LARGE), expectedBytes: INLINE_TOO_LARGE },
    'VIDEO_FILE_PATH_MISSING',
  ],
])('%s is refused before anything is sent', async (_what, changes, code) => {
  const { upload, opened } = await setUp()
  expect(await upload(changes)).toMatchObject({ ok: false, code })
  expect(opened).toEqual([])
})

test('only a main window may call, and only with an object', async () => {
  const { call } = await setUp()
  expect(await call({ action: 'detach' }, 2)).toMatchObject({ code: 'UNTRUSTED_RENDERER' })
  expect(await call([])).toMatchObject({ code: 'INVALID_REQUEST' })
})

test.each<[string, Answer, object, object]>([
  [
    "the service's words",
    afterBody(413, '{"error":" 视频库已满 "}'),
    {},
    { code: 'LOCAL_UPLOAD_FAILED', message: '视频库已满', status: 413 },
  ],
  ["a proxy's page", afterBody(413, '<html>'), {}, { message: '视频上传失败（HTTP 413）' }],
  [
    'a redirect',
    afterBody(307, '{"error":"字"}'),
    direct(),
    { code: 'OSS_UPLOAD_FAILED', status: 307 },
  ],
  [
    'a lost connection',
    (incoming) => incoming.socket.destroy(),
    {},
    { code: 'UPLOAD_NETWORK_ERROR' },
  ],
  [
    'half an answer',
    (incoming, response) => incoming.on('end', () => response.write('{', () => response.destroy())),
    {},
    { code: 'UPLOAD_NETWORK_ERROR' },
  ],
])('%s is a failure', async (_what, answer, changes, failure) => {
  const { upload, arrived } = await setUp(answer)
  expect(await upload(changes)).toMatchObject({ ok: false, ...failure })
  expect(arrived).toHaveLength(1)
})

test('a connection on which nothing happens times out', async () => {
  const { upload } = await setUp(() => {}, { timeout: 20 })
  expect(await upload()).toMatchObject({ code: 'UPLOAD_TIMEOUT' })
})

test('who refuses a video that is still being sent is heard', async () => {
  const folder = temporaryFolder()
  const large = { localPath: join(folder, 'large.mp4'), expectedBytes: 200 * 1024 * 1024 }
  await writeFile(large.localPath, '')
  truncateSync(large.localPath, large.expectedBytes)
  const { upload } = await setUp((_incoming, response) =>
    response.writeHead(413).end('{"error":"视频库已满"}'),
  )
  const messages = new Set<unknown>()
  for (let count = 0; count < 25; count += 1) {
    messages.add(((await upload(large)) as { message?: string }).message)
  }
  expect([...messages]).toEqual(['视频库已满'])
})

test('a yes that comes before the video was sent is not believed', async () => {
  const folder = temporaryFolder()
  const large = { localPath: join(folder, 'large.mp4'), expectedBytes: 500 * 1024 * 1024 }
  await writeFile(large.localPath, '')
  truncateSync(large.localPath, large.expectedBytes)
  const { upload } = await setUp((_incoming, response) => response.end())
  expect(await upload(large)).toMatchObject({ code: 'UPLOAD_NETWORK_ERROR' })
})

test.each<[string, (path: string) => void, string]>([
  ['grows', (path) => appendFileSync(path, 'x'), 'VIDEO_SIZE_MISMATCH'],
  ['shrinks', (path) => truncateSync(path, VIDEO.length - 1), 'VIDEO_SIZE_MISMATCH'],
  ['goes', (path) => rmSync(path), 'VIDEO_FILE_UNREADABLE'],
])('a file that %s after its size was checked never arrives whole', async (_how, onOpen, code) => {
  const { upload, arrived } = await setUp(undefined, { onOpen })
  expect(await upload()).toMatchObject({ ok: false, code })
  for (const { body } of arrived) expect(await body).toBe('broken off')
})

test('an operation runs once per window, and can begin anew right after its cancellation', async () => {
  const { call, upload, arrived } = await setUp(() => {})
  const cancel = () => call({ action: 'cancel', operationId: 'operation' })
  const first = upload()
  await expect.poll(() => arrived).toHaveLength(1)
  expect(await upload()).toMatchObject({ code: 'DUPLICATE_OPERATION' })

  const [cancelled, second] = [cancel(), upload()]
  expect([await cancelled, await first]).toEqual([{ ok: true }, CANCELLED])
  expect(await upload()).toMatchObject({ code: 'DUPLICATE_OPERATION' })
  await cancel()
  expect(await second).toEqual(CANCELLED)
})

test("a window's end cancels its own uploads, the host's end all", async () => {
  const { bridge, upload } = await setUp(() => {})
  const [mine, theirs] = [upload(), upload({}, 11)]
  bridge.detach(1)
  expect(await mine).toEqual(CANCELLED)
  expect(await upload({}, 11)).toMatchObject({ code: 'DUPLICATE_OPERATION' })
  bridge.dispose()
  expect(await theirs).toEqual(CANCELLED)
})
