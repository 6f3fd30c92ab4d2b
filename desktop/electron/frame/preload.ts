import { contextBridge, ipcRenderer, webUtils } from 'electron'
import type { SendRequest } from '#bridge/channel.ts'
import { DIAGNOSTICS_CHANNEL, diagnosticsFacet } from '#bridge/diagnostics-channel.ts'
import { LOGIN_CHANNEL, loginFacet } from '#bridge/login-channel.ts'
import { MONITOR_CHANNEL, monitorFacet } from '#bridge/monitor-channel.ts'
import { MONITOR_TRAINING_CHANNEL, monitorTrainingFacet } from '#bridge/monitor-training-channel.ts'
import { PLATFORM_AUTH_CHANNEL, platformAuthFacet } from '#bridge/platform-auth-channel.ts'
import { PUBLISHING_CHANNEL, publishingFacet } from '#bridge/publishing-channel.ts'
import { UPDATE_CHANNEL, updateFacet } from '#bridge/update-channel.ts'
import {
  VIDEO_UPLOAD_CHANNEL,
  VIDEO_UPLOAD_PROGRESS,
  videosFacet,
  type UploadProgress,
} from '#bridge/video-upload-channel.ts'
import type { VyrDesktop } from '#bridge/vyr-desktop.ts'

// Runs before the console's own scripts. Frames inside the console, previews above all, get nothing.
if (process.isMainFrame) contextBridge.exposeInMainWorld('vyrDesktop', vyrDesktop())

function vyrDesktop(): VyrDesktop {
  return {
    protocolVersion: 1,
    capabilities: { platformAuth: true, credentials: true, monitoring: true, publishing: true },
    login: loginFacet(sendLogin),
    updates: updateFacet(over(UPDATE_CHANNEL)),
    diagnostics: diagnosticsFacet(over(DIAGNOSTICS_CHANNEL)),
    auth: platformAuthFacet(over(PLATFORM_AUTH_CHANNEL)),
    publishing: publishingFacet(over(PUBLISHING_CHANNEL)),
    videos: videosFacet({
      send: over(VIDEO_UPLOAD_CHANNEL),
      pathOf: (file) => webUtils.getPathForFile(file),
      onProgress(listener) {
        const heard = (_event: unknown, progress: UploadProgress & { operationId: string }): void =>
          listener(progress)
        ipcRenderer.on(VIDEO_UPLOAD_PROGRESS, heard)
        return () => ipcRenderer.off(VIDEO_UPLOAD_PROGRESS, heard)
      },
    }),
    monitor: monitorFacet(over(MONITOR_CHANNEL)),
    monitorTraining: monitorTrainingFacet(over(MONITOR_TRAINING_CHANNEL)),
  }
}

function over(channel: string): SendRequest {
  return (request) => ipcRenderer.invoke(channel, request) as Promise<unknown>
}

/** The runtime puts words of its own before a rejection; the console is promised the host's alone. */
async function sendLogin(request: Record<string, unknown>): Promise<unknown> {
  try {
    return await over(LOGIN_CHANNEL)(request)
  } catch (error) {
    const { message } = error as Error
    throw new Error(message.replace(/^Error invoking remote method '[^']*': (?:Error: )?/u, ''), {
      cause: error,
    })
  }
}
