import type { VideosFacet } from '#bridge/video-upload-channel.ts'
import { asObject, ensure, pick, text, textOr } from '../contracts/readers.ts'
import { desktopBridge } from '../session/bridge.ts'
import { newRequestId } from '../domain/request-id.ts'
import { getSessionToken } from '../session/session-store.ts'

interface VideoUploadOptions {
  signal?: AbortSignal
  onProgress?: (sentBytes: number, totalBytes: number) => void
}

/** One file on its way, on either road. */
interface Transfer {
  /** The service's answer to `prepareVideoUpload`. */
  prepared: unknown
  file: File
  signal?: AbortSignal
  report: (progress: { loaded: number; total: number }) => void
}

/**
 * Sends a video's bytes to where the service has prepared for them. An AbortError means that the
 * user cancelled.
 */
export async function uploadVideoFile(
  prepared: unknown,
  file: File,
  { signal, onProgress }: VideoUploadOptions = {},
): Promise<void> {
  const report: Transfer['report'] = ({ loaded, total }) => {
    // A total of 0 isn't known yet.
    const totalBytes = total > 0 ? total : file.size
    if (!signal?.aborted) onProgress?.(Math.min(loaded, totalBytes), totalBytes)
  }
  const transfer = { prepared, file, signal, report }
  const host = desktopBridge()?.videos
  await (host ? sendThroughHost(host, transfer) : sendThroughBrowser(transfer))
  report({ loaded: file.size, total: file.size })
}

/** The host reads the file from the disk itself, so that large ones never pass through the page. */
async function sendThroughHost(host: VideosFacet, transfer: Transfer): Promise<void> {
  const { prepared, file, signal, report } = transfer
  const operationId = newRequestId()
  const reply = await untilCancelled(signal, {
    start: () => host.upload(operationId, getSessionToken() ?? '', prepared, file, report),
    cancel: () => void host.cancel(operationId).catch(() => {}),
  })
  const { ok, code, message } = asObject(reply)
  if (code === 'ABORTED') throw cancellation()
  ensure(ok === true, textOr(message, '上传本地视频失败，请重试'))
}

/** Not by `fetch`, which doesn't tell how much it has sent. */
async function sendThroughBrowser({ prepared, file, signal, report }: Transfer): Promise<void> {
  const { mode, upload } = asObject(prepared)
  const { method, url } = pick(upload, { method: text(1), url: text(1) }, '视频上传地址无效')
  const toService = mode === 'local'
  const request = new XMLHttpRequest()
  request.open(method, toService ? `/api${url.replace(/^\/api/u, '')}` : url)
  request.responseType = 'json'
  for (const [name, value] of Object.entries(asObject(asObject(upload).headers))) {
    request.setRequestHeader(name, String(value))
  }
  const token = getSessionToken()
  // Cloud storage never sees the token. Its address carries a right of its own.
  if (toService && token) request.setRequestHeader('Authorization', `Bearer ${token}`)
  request.upload.addEventListener('progress', report)

  await untilCancelled(signal, {
    start: () =>
      new Promise<void>((resolve) => {
        request.addEventListener('loadend', () => resolve())
        request.send(file)
      }),
    cancel: () => request.abort(),
  })
  const { status } = request
  if (status >= 200 && status < 300) return
  throw new Error(toService ? serviceFailure(request) : storageFailure(status))
}

function serviceFailure({ status, response }: XMLHttpRequest): string {
  if (status === 0) return '视频上传网络中断，请重试'
  return textOr(asObject(response).error, `视频上传失败（HTTP ${status}）`)
}

function storageFailure(status: number): string {
  return status === 0
    ? '直传视频到云端存储失败，请检查网络连接或稍后重试'
    : `直传视频到云端存储失败（HTTP ${status}），请检查网络后重试`
}

/** Fails as soon as the user cancels. Work that is cancelled before it starts never does. */
function untilCancelled<T>(
  signal: AbortSignal | undefined,
  { start, cancel }: { start: () => Promise<T>; cancel: () => void },
): Promise<T> {
  return new Promise((resolve, reject) => {
    const abort = () => {
      cancel()
      reject(cancellation())
    }
    if (signal?.aborted) return abort()
    signal?.addEventListener('abort', abort)
    start()
      .then(resolve, reject)
      .finally(() => signal?.removeEventListener('abort', abort))
  })
}

function cancellation(): DOMException {
  return new DOMException('视频上传已取消', 'AbortError')
}
