import { call, path, type RecyclePurge, write } from '../call.ts'

/** A new video takes three steps: prepare, `uploadVideoFile`, complete. */
export const videos = {
  videos: () => call('GET', '/videos'),
  videoCapacity: () => call('GET', '/videos/capacity'),

  prepareVideoUpload: (request: object, idempotencyKey: string, signal?: AbortSignal) =>
    write('POST', '/videos/uploads', { body: request, idempotencyKey, signal }),
  completeVideoUpload: (uploadId: string, result: object = {}) =>
    write('POST', path`/videos/uploads/${uploadId}/complete`, { body: result }),
  abortVideoUpload: (uploadId: string) =>
    write('POST', path`/videos/uploads/${uploadId}/abort`, { body: {} }),

  updateVideo: (videoId: string, changes: object) =>
    write('PATCH', path`/videos/${videoId}`, { body: changes }),
  deleteVideo: (videoId: string) => write('DELETE', path`/videos/${videoId}`),
  videoRecyclePurge: (request: RecyclePurge) =>
    (request.dryRun ? call : write)('POST', '/videos/recycle-purge', { body: request }),
}
