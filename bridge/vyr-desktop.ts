import type { DiagnosticsFacet } from './diagnostics-channel.ts'
import type { LoginFacet } from './login-channel.ts'
import type { MonitorFacet } from './monitor-channel.ts'
import type { MonitorTrainingFacet } from './monitor-training-channel.ts'
import type { PlatformAuthFacet } from './platform-auth-channel.ts'
import type { PublishingFacet } from './publishing-channel.ts'
import type { UpdateFacet } from './update-channel.ts'
import type { VideosFacet } from './video-upload-channel.ts'

/** Names the `<meta>` element by which the host tells the console where its service is on the web. */
export const SERVICE_ORIGIN_META = 'vyr-service-origin'

/** The one object through which the console reaches the host: `window.vyrDesktop`. */
export interface VyrDesktop {
  readonly protocolVersion: 1
  readonly capabilities: {
    readonly platformAuth: boolean
    readonly credentials: boolean
    readonly monitoring: boolean
    readonly publishing: boolean
  }
  readonly login: LoginFacet
  readonly updates: UpdateFacet
  readonly diagnostics: DiagnosticsFacet
  readonly auth: PlatformAuthFacet
  readonly publishing: PublishingFacet
  readonly videos: VideosFacet
  readonly monitor: MonitorFacet
  readonly monitorTraining: MonitorTrainingFacet
}
