import { expect, test, vi } from 'vitest'
import { VIDEO_BYTES_LIMIT, videosFacet, type UploadHost } from './video-upload-channel.ts'

type Progress = Parameters<Parameters<UploadHost['onProgress']>[0]>[0]

const bytes = new Uint8Array([1, 2, 3])
const fileOf = (size: number, read: () => Promise<ArrayBuffer> = async () => bytes.buffer) =>
  ({ size, arrayBuffer: read }) as File
const nowhere = (): string => {
  throw new Error('this browser knows no paths')
}

test.each<[string, File, () => string, object]>([
  ['by its path', fileOf(3), () => '/videos/a.mp4', { localPath: '/videos/a.mp4' }],
  ['with its bytes where it has no path', fileOf(3), nowhere, { localPath: '', bytes }],
  ['with neither when it is too large', fileOf(VIDEO_BYTES_LIMIT + 1), nowhere, { localPath: '' }],
  [
    'with neither when it has gone since it was chosen',
    fileOf(3, () => Promise.reject(new DOMException('gone', 'NotFoundError'))),
    nowhere,
    { localPath: '' },
  ],
])('a video goes to the host %s', async (_how, file, pathOf, carried) => {
  const send = vi.fn<UploadHost['send']>().mockResolvedValue({ ok: true })
  const facet = videosFacet({ send, pathOf, onProgress: () => () => {} })
  expect(await facet.upload('operation', 'token', 'target', file)).toEqual({ ok: true })
  expect(send.mock.lastCall).toEqual([
    {
      action: 'upload',
      operationId: 'operation',
      token: 'token',
      prepared: 'target',
      expectedBytes: file.size,
      ...carried,
    },
  ])
})

test('an upload hears of its own progress, until it ends', async () => {
  const listeners = new Set<(event: Progress) => void>()
  const facet = videosFacet({
    pathOf: () => '/videos/a.mp4',
    onProgress(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    async send() {
      for (const heard of listeners) {
        heard({ operationId: 'another', loaded: 1, total: 9 })
        heard({ operationId: 'operation', loaded: 2, total: 3 })
      }
      throw new Error('the host has ended')
    },
  })
  const onProgress = vi.fn()
  const upload = facet.upload('operation', 'token', 'target', fileOf(3), onProgress)
  await expect(upload).rejects.toThrow('the host has ended')
  expect(onProgress.mock.calls).toEqual([[{ loaded: 2, total: 3 }]])
  expect(listeners.size).toBe(0)
})
