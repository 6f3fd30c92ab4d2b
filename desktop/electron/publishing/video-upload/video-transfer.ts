import { once } from 'node:events'
import type { ClientRequest, IncomingMessage } from 'node:http'
import { isRecord } from '#bridge/shapes.ts'
import type { VideoUploadReply } from '#bridge/video-upload-channel.ts'
import type { OpenRequest } from './video-request.ts'
import type { VideoSource } from './video-source.ts'
import { videoUploadError } from './video-upload-errors.ts'
import type { VideoUploadTarget } from './video-upload-target.ts'

const INACTIVITY_MS = 10 * 60_000
const PROGRESS_INTERVAL_MS = 100
const KEPT_ANSWER_BYTES = 16 * 1024

export interface VideoTransfer {
  target: VideoUploadTarget
  source: VideoSource
  total: number
  signal: AbortSignal
  openRequest: OpenRequest
  onProgress: (loaded: number) => void
}

/** Sends a video with one PUT, at the connection's pace. The first outcome counts. */
export async function transferVideo(transfer: VideoTransfer): Promise<VideoUploadReply> {
  const { target, total, signal, openRequest, onProgress } = transfer
  if (signal.aborted) throw videoUploadError('cancelled')
  const broken = () =>
    videoUploadError(target.mode === 'local' ? 'serviceConnection' : 'storageConnection')

  onProgress(0)
  const { url, headers } = target
  const request = openRequest(url, { method: 'PUT', headers, timeout: INACTIVITY_MS })
  const ending = new AbortController()
  try {
    const { status, body } = await new Promise<Answer>((resolve, reject) => {
      const cancel = () => reject(videoUploadError('cancelled'))
      signal.addEventListener('abort', cancel, { signal: ending.signal })
      request.on('timeout', () => reject(videoUploadError('timeout')))
      request.on('error', () => reject(broken()))
      request.on('response', (answer) => {
        readAnswer(answer).then(resolve, () => reject(broken()))
      })
      sendBody(request, transfer, ending.signal).catch(reject)
    })
    if (status < 200 || status > 299) return refusal(target, status, body)
    // Whatever the target says, it can't have a video that hasn't been sent.
    if (!request.writableFinished) throw broken()
    onProgress(total)
    return { ok: true, status }
  } finally {
    ending.abort()
    request.destroy()
  }
}

async function sendBody(
  request: ClientRequest,
  { source, total, onProgress }: VideoTransfer,
  ending: AbortSignal,
): Promise<void> {
  let loaded = 0
  let reportedAt = performance.now()
  for await (const chunk of source) {
    if (ending.aborted) return
    loaded += chunk.length
    if (loaded === total) {
      request.end(chunk)
      onProgress(total)
      return
    }
    const hasRoom = request.write(chunk)
    if (performance.now() - reportedAt >= PROGRESS_INTERVAL_MS) {
      reportedAt = performance.now()
      onProgress(loaded)
    }
    if (!hasRoom) await once(request, 'drain', { signal: ending })
  }
}

interface Answer {
  status: number
  /** Its beginning. */
  body: string
}

async function readAnswer(answer: IncomingMessage): Promise<Answer> {
  const kept: Buffer[] = []
  let bytes = 0
  for await (const chunk of answer as AsyncIterable<Buffer>) {
    if (bytes < KEPT_ANSWER_BYTES) kept.push(chunk)
    bytes += chunk.length
  }
  return { status: answer.statusCode ?? 0, body: Buffer.concat(kept).toString() }
}

function refusal({ mode }: VideoUploadTarget, status: number, body: string): VideoUploadReply {
  if (mode === 'oss-direct') {
    const message = `直传视频到云端存储失败（HTTP ${status}），请检查网络后重试`
    return { ok: false, code: 'OSS_UPLOAD_FAILED', message, status }
  }
  const message = findServiceMessage(body) || `视频上传失败（HTTP ${status}）`
  return { ok: false, code: 'LOCAL_UPLOAD_FAILED', message, status }
}

/** Only the service knows why it refuses a video, a full library for one: its words are shown. */
function findServiceMessage(body: string): string | undefined {
  try {
    const reply: unknown = JSON.parse(body)
    return isRecord(reply) && typeof reply.error === 'string' ? reply.error.trim() : undefined
  } catch {
    return undefined
  }
}
