/*
 * Assembles a complete bridge object out of demo channels, each wrapped in the facet that the
 * console calls. The facets turn calls into requests, and the channels answer them from memory or
 * from the service. Each call of `createDemoBridge` builds channels with their own state.
 */
import { DIAGNOSTICS_FAILURES, diagnosticsFacet } from '#bridge/diagnostics-channel.ts'
import { loginFacet } from '#bridge/login-channel.ts'
import { monitorFacet } from '#bridge/monitor-channel.ts'
import { monitorTrainingFacet } from '#bridge/monitor-training-channel.ts'
import { platformAuthFacet } from '#bridge/platform-auth-channel.ts'
import { publishingFacet } from '#bridge/publishing-channel.ts'
import { updateFacet } from '#bridge/update-channel.ts'
import { VIDEO_UPLOAD_FAILURES, videosFacet } from '#bridge/video-upload-channel.ts'
import type { VyrDesktop } from '#bridge/vyr-desktop.ts'
import { demoAccounts } from './accounts.ts'
import { demoChannel } from './channel.ts'
import { demoLogin } from './login.ts'
import { demoEngines } from './monitoring/engines.ts'
import { demoMonitor } from './monitoring/monitor.ts'
import { demoTraining } from './monitoring/training.ts'
import { demoPublishing } from './publishing.ts'
import { demoUpdates } from './updates.ts'

/**
 * For development and tests: stands in for the host in a plain browser. Nothing leaves the browser
 * but requests to the service; work moves on by a step each time the console looks at it.
 */
export function createDemoBridge(): VyrDesktop {
  // One set of engine logins for both monitoring and training, so a login confirmed through one is
  // seen by the other. Calling `demoEngines` twice would separate them.
  const engines = demoEngines()
  return {
    protocolVersion: 1,
    capabilities: { platformAuth: true, credentials: true, monitoring: true, publishing: true },
    login: loginFacet(demoLogin()),
    updates: updateFacet(demoUpdates()),
    diagnostics: diagnosticsFacet(
      demoChannel(DIAGNOSTICS_FAILURES, {
        // Accepted without effect. `detach` needs no entry, because `demoChannel` answers it by
        // itself.
        attach: () => null,
        report: () => null,
        collect: () => ({ checkpoint: 0, latestErrorSummary: '', logContent: '', clientInfo: {} }),
        acknowledge: () => null,
      }),
    ),
    auth: platformAuthFacet(demoAccounts()),
    publishing: publishingFacet(demoPublishing()),
    videos: videosFacet({
      send: demoChannel(VIDEO_UPLOAD_FAILURES, { cancel: () => null }),
      pathOf: () => '',
      // Returns a function that does nothing, so a caller can still unsubscribe although no
      // progress is reported.
      onProgress: () => () => {},
    }),
    monitor: monitorFacet(demoMonitor(engines)),
    monitorTraining: monitorTrainingFacet(demoTraining(engines)),
  }
}
