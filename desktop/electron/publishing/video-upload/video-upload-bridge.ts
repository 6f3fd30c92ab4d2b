/*
 * Answers the page's requests to upload a video, cancel an upload or detach a window over one IPC
 * channel. The sender and the shape of a request are checked before its action is chosen; an
 * upload then gets a target and a source, and its progress goes back to the page that asked. The
 * map of running uploads joins the actions: cancelling, detaching and disposing reach an upload
 * through its abort controller there.
 */
import type { IpcMain, IpcMainInvokeEvent, WebContents } from 'electron'
import { channelError } from '#bridge/channel.ts'
import { isRecord, isWhole } from '#bridge/shapes.ts'
import { UserFacingError } from '#bridge/user-facing-error.ts'
import {
  VIDEO_MAX_BYTES,
  VIDEO_UPLOAD_CHANNEL,
  VIDEO_UPLOAD_FAILURES,
  VIDEO_UPLOAD_PROGRESS,
  type UploadProgress,
  type VideoUploadReply,
} from '#bridge/video-upload-channel.ts'
import { isTrustedSender, type SenderRule } from '../../core/bridge-sender.ts'
import { openVideoRequest, type OpenRequest } from './video-request.ts'
import { findVideoSource } from './video-source.ts'
import { transferVideo } from './video-transfer.ts'
import { videoUploadError } from './video-upload-errors.ts'
import { parseUploadTarget } from './video-upload-target.ts'

/**
 * Has no room for ":", so the window's id in a key ends at the first colon.
 */
const OPERATION_ID = /^[\w-]{8,80}$/u

export interface VideoUploadBridgeOptions extends SenderRule {
  ipc: Pick<IpcMain, 'handle' | 'removeHandler'>
  apiBase: string
  openRequest?: OpenRequest
}

export interface VideoUploadBridge {
  /** Cancels the uploads of a window that has closed, lost its page or signed out. */
  detach(senderId: number): void
  dispose(): void
}

/** Serves the channel on which the console has videos of this computer uploaded. */
export function registerVideoUploadBridge(options: VideoUploadBridgeOptions): VideoUploadBridge {
  const { ipc, apiBase, openRequest = openVideoRequest } = options
  /** By the window's id, ":" and the operation's id. */
  const running = new Map<string, AbortController>()

  // A failure becomes an ordinary reply, so the page gets a code and a text instead of a rejected
  // call.
  ipc.handle(VIDEO_UPLOAD_CHANNEL, (event, request: unknown) =>
    dispatch(event, request).catch(failureReply),
  )

  async function dispatch(event: IpcMainInvokeEvent, request: unknown): Promise<VideoUploadReply> {
    if (!isTrustedSender(event, options)) throw channelError(VIDEO_UPLOAD_FAILURES.sender)
    if (!isRecord(request)) throw channelError(VIDEO_UPLOAD_FAILURES.request)
    const { sender } = event
    const { action, operationId } = request
    // Handled before the operation's id is checked, since it concerns the whole window and needs
    // none.
    if (action === 'detach') {
      detach(sender.id)
      return { ok: true }
    }
    if (typeof operationId !== 'string' || !OPERATION_ID.test(operationId)) {
      throw videoUploadError('operationId')
    }
    const key = `${sender.id}:${operationId}`
    if (action === 'cancel') {
      cancel(key)
      return { ok: true }
    }
    if (action !== 'upload') throw videoUploadError('action')
    return upload(key, request, (progress) => tell(sender, { operationId, ...progress }))
  }

  async function upload(
    key: string,
    request: Record<string, unknown>,
    report: (progress: UploadProgress) => void,
  ): Promise<VideoUploadReply> {
    // Nothing is awaited between this check and `running.set`, so two requests with the same key
    // can't both pass.
    if (running.has(key)) throw videoUploadError('duplicate')
    const total = Number(request.expectedBytes)
    if (!isWhole(total, 1, VIDEO_MAX_BYTES)) throw videoUploadError('size')
    const { prepared, token } = request
    const target = parseUploadTarget(prepared, { token, bytes: total, apiBase })

    const cancellation = new AbortController()
    // Entered before the file is looked up, so that a cancellation during the lookup already
    // reaches the signal.
    running.set(key, cancellation)
    try {
      // Without `await` here, `finally` would drop the key while the transfer is still going on.
      return await transferVideo({
        target,
        source: await findVideoSource(request, total),
        total,
        signal: cancellation.signal,
        openRequest,
        onProgress: (loaded) => report({ loaded, total }),
      })
    } finally {
      // After a cancellation the key may already belong to the next attempt.
      if (running.get(key) === cancellation) running.delete(key)
    }
  }

  function cancel(key: string): void {
    running.get(key)?.abort()
    // Frees the key at once: the same operation may start again before the aborted one has
    // settled.
    running.delete(key)
  }

  function detach(senderId: number): void {
    for (const key of running.keys()) {
      // The colon keeps window 1 from matching the keys of window 12.
      if (key.startsWith(`${senderId}:`)) cancel(key)
    }
  }

  return {
    detach,
    dispose() {
      for (const key of running.keys()) cancel(key)
      ipc.removeHandler(VIDEO_UPLOAD_CHANNEL)
    },
  }
}

function tell(sender: WebContents, progress: UploadProgress & { operationId: string }): void {
  try {
    if (!sender.isDestroyed()) sender.send(VIDEO_UPLOAD_PROGRESS, progress)
  } catch {
    // The page is on its way out, and its uploads end with it.
  }
}

function failureReply(error: unknown): VideoUploadReply {
  // An unexpected error gets the general text, so its own message doesn't reach the page.
  const { code, message } = error instanceof UserFacingError ? error : VIDEO_UPLOAD_FAILURES.general
  return { ok: false, code, message }
}
