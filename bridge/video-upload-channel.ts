import type { ChannelFailures } from './channel.ts'

/** Uploads videos of this computer. Its progress comes back as events of their own. */
export const VIDEO_UPLOAD_CHANNEL = 'vyr:video-upload'
export const VIDEO_UPLOAD_PROGRESS = 'vyr:video-upload:progress'

/** The largest file whose bytes may cross the bridge when the browser knows no path for it. */
export const VIDEO_BYTES_LIMIT = 64 * 1024 * 1024

export const VIDEO_MAX_BYTES = 500 * 1024 * 1024

/** `status` is that of the target's answer, where there was one. */
export type VideoUploadReply =
  | { ok: true; status?: number }
  | { ok: false; code: string; message: string; status?: number }

export interface UploadProgress {
  loaded: number
  total: number
}

export interface VideosFacet {
  upload(
    operationId: string,
    token: string,
    prepared: unknown,
    file: File,
    onProgress?: (progress: UploadProgress) => void,
  ): Promise<unknown>
  cancel(operationId: string): Promise<unknown>
}

/** What the upload needs of the window it runs in. */
export interface UploadHost {
  send(request: Record<string, unknown>): Promise<unknown>
  pathOf(file: File): string
  /** Returns the function that stops listening. */
  onProgress(listener: (event: UploadProgress & { operationId: string }) => void): () => void
}

export function videosFacet(host: UploadHost): VideosFacet {
  return {
    async upload(operationId, token, prepared, file, onProgress) {
      const localPath = findPath(host, file)
      const expectedBytes = typeof file.size === 'number' ? file.size : 0
      const bytes = localPath ? undefined : await readSmallFile(file, expectedBytes)
      const stop = host.onProgress((event) => {
        if (event.operationId === operationId && typeof onProgress === 'function') {
          onProgress({ loaded: event.loaded, total: event.total })
        }
      })
      try {
        return await host.send({
          action: 'upload',
          operationId,
          token,
          prepared,
          localPath,
          bytes,
          expectedBytes,
        })
      } finally {
        stop()
      }
    },
    cancel: (operationId) => host.send({ action: 'cancel', operationId }),
  }
}

function findPath(host: UploadHost, file: File): string {
  try {
    return host.pathOf(file) || ''
  } catch {
    return ''
  }
}

async function readSmallFile(file: File, size: number): Promise<Uint8Array | undefined> {
  if (typeof file.arrayBuffer !== 'function' || size <= 0 || size > VIDEO_BYTES_LIMIT) {
    return undefined
  }
  try {
    return new Uint8Array(await file.arrayBuffer())
  } catch {
    return undefined // moved or deleted since it was chosen: the host says so
  }
}

export const VIDEO_UPLOAD_FAILURES: ChannelFailures = {
  sender: { code: 'UNTRUSTED_RENDERER', message: '此页面不能调用桌面端视频上传' },
  request: { code: 'INVALID_REQUEST', message: '视频上传请求格式无效' },
  general: { code: 'VIDEO_UPLOAD_FAILED', message: '视频上传未完成，请重试' },
}
