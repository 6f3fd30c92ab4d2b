import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { VideosFacet } from '#bridge/video-upload-channel.ts'
import type { VyrDesktop } from '#bridge/vyr-desktop.ts'
import { setSession } from '../session/session-store.ts'
import { uploadVideoFile } from './video-upload.ts'

const file = new File(['0123456789'], 'filter.mp4', { type: 'video/mp4' })
const upload = { method: 'PUT', headers: { 'Content-Type': 'video/mp4' } }
const toService = {
  uploadId: 'u1',
  mode: 'local',
  upload: { ...upload, url: '/api/videos/uploads/u1/content' },
}
const toStorage = {
  uploadId: 'u1',
  mode: 'oss-direct',
  upload: { ...upload, url: 'https://storage.example/u1?Signature=s' },
}
const cancelled = { name: 'AbortError', message: '视频上传已取消' }

beforeEach(() => setSession('token', { id: 'u1', username: 'ada', role: 'user' }))
afterEach(() => {
  vi.unstubAllGlobals()
  delete window.vyrDesktop
  localStorage.clear()
})

/** Stands in for the browser's own, which reports progress only to a real server. */
class FakeRequest extends EventTarget {
  static readonly sent: FakeRequest[] = []
  readonly upload = new EventTarget()
  readonly headers: Record<string, string> = {}
  line = ''
  body: unknown
  status = 0
  response: unknown = null

  open(method: string, address: string) {
    this.line = `${method} ${address}`
  }
  setRequestHeader(name: string, value: string) {
    this.headers[name] = value
  }
  send(body: unknown) {
    this.body = body
    FakeRequest.sent.push(this)
  }
  abort() {
    this.dispatchEvent(new Event('loadend'))
  }
  progress(loaded: number, total = 0) {
    this.upload.dispatchEvent(new ProgressEvent('progress', { loaded, total }))
  }
  finish(status: number, response: unknown = null) {
    Object.assign(this, { status, response })
    this.dispatchEvent(new Event('loadend'))
  }
}

function startInBrowser(prepared: unknown, signal?: AbortSignal) {
  FakeRequest.sent.length = 0
  vi.stubGlobal('XMLHttpRequest', FakeRequest)
  const progress: number[][] = []
  const onProgress = (...bytes: number[]) => progress.push(bytes)
  const outcome = uploadVideoFile(prepared, file, { signal, onProgress })
  return { outcome, progress, request: FakeRequest.sent[0]! }
}

test.each([
  [
    toService,
    'PUT /api/videos/uploads/u1/content',
    { 'Content-Type': 'video/mp4', Authorization: 'Bearer token' },
  ],
  [toStorage, 'PUT https://storage.example/u1?Signature=s', { 'Content-Type': 'video/mp4' }],
])('only the service sees the token: %j', async (prepared, line, headers) => {
  const { outcome, progress, request } = startInBrowser(prepared)
  request.progress(4)
  request.progress(14, 12)
  request.finish(204)
  await outcome
  expect([request.line, request.headers, request.body]).toEqual([line, headers, file])
  expect(progress).toEqual([
    [4, 10],
    [12, 12],
    [10, 10],
  ])
})

test.each([
  [toService, 413, { error: '视频超过 500 MiB' }, '视频超过 500 MiB'],
  [toService, 413, null, '视频上传失败（HTTP 413）'],
  [toService, 0, null, '视频上传网络中断，请重试'],
  [toStorage, 403, null, '直传视频到云端存储失败（HTTP 403），请检查网络后重试'],
  [toStorage, 0, null, '直传视频到云端存储失败，请检查网络连接或稍后重试'],
])('%j answered with %i', async (prepared, status, reply, message) => {
  const { outcome, request } = startInBrowser(prepared)
  request.finish(status, reply)
  await expect(outcome).rejects.toThrow(message)
})

test('a cancelled upload stops, and one cancelled before never starts', async () => {
  const user = new AbortController()
  const { outcome, progress, request } = startInBrowser(toService, user.signal)
  user.abort()
  request.progress(5)
  await expect(outcome).rejects.toMatchObject(cancelled)
  expect(progress).toEqual([])

  await expect(startInBrowser(toService, user.signal).outcome).rejects.toMatchObject(cancelled)
  expect(FakeRequest.sent).toEqual([])
})

/** A host that answers uploads with `reply`. */
function useHost(reply: () => Promise<unknown>) {
  const host = {
    upload: vi.fn<VideosFacet['upload']>(reply),
    cancel: vi.fn<VideosFacet['cancel']>(() => Promise.reject(new Error('gone'))),
  }
  window.vyrDesktop = { videos: host } as unknown as VyrDesktop
  return host
}

test('the host sends the file itself', async () => {
  const host = useHost(async () => ({ ok: true }))
  const onProgress = vi.fn<(sent: number, total: number) => void>()
  await uploadVideoFile(toStorage, file, { onProgress })
  const [, ...args] = host.upload.mock.calls[0]!
  expect(args).toEqual(['token', toStorage, file, expect.any(Function)])
  expect(onProgress.mock.calls).toEqual([[10, 10]])
})

test.each([
  [{ ok: false, code: 'ABORTED', message: '已中止' }, cancelled],
  [{ ok: false, code: 'VIDEO_CHANGED', message: '视频文件已变化' }, { message: '视频文件已变化' }],
  [undefined, { message: '上传本地视频失败，请重试' }],
])('the host answers %j', async (reply, failure) => {
  useHost(async () => reply)
  await expect(uploadVideoFile(toStorage, file)).rejects.toMatchObject(failure)
})

test('the host is told of a cancellation under the id of the upload', async () => {
  const host = useHost(() => new Promise(() => {}))
  const user = new AbortController()
  const outcome = uploadVideoFile(toStorage, file, { signal: user.signal })
  user.abort()
  await expect(outcome).rejects.toMatchObject(cancelled)
  expect(host.cancel.mock.calls).toEqual([[host.upload.mock.calls[0]?.[0]]])

  await expect(uploadVideoFile(toStorage, file, { signal: user.signal })).rejects.toThrow('取消')
  expect([host.upload.mock.calls.length, host.cancel.mock.calls.length]).toEqual([1, 2])
})
