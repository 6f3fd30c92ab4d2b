import { call, path, type RecyclePurge } from '../call.ts'

/** A new video takes three steps: prepare, `uploadVideoFile`, complete. */
export const videos = {
  videos: () => call('GET', '/videos'),
  videoCapacity: () => call('GET', '/videos/capacity'),

  prepareVideoUpload: (request: object, idempotencyKey: string, signal?: AbortSignal) =>
    call('POST', '/videos/uploads', { body: request, idempotencyKey, signal }),
  completeVideoUpload: (uploadId: string, result: object = {}) =>
    call('POST', path`/videos/uploads/${uploadId}/complete`, { body: result }),
  abortVideoUpload: (uploadId: string) =>
    call('POST', path`/videos/uploads/${uploadId}/abort`, { body: {} }),

  updateVideo: (videoId: string, changes: object) =>
    call('PATCH', path`/videos/${videoId}`, { body: changes }),
  deleteVideo: (videoId: string) => call('DELETE', path`/videos/${videoId}`),
  videoRecyclePurge: (request: RecyclePurge) =>
    call('POST', '/videos/recycle-purge', { body: request }),
}
