import { join } from 'node:path'
import { safeStorage } from 'electron'
import type { CredentialVault } from '../../accounts/vault/credential-vault.ts'
import type { SenderRule } from '../../core/bridge-sender.ts'
import type { HttpFetch } from '../../core/http.ts'
import type { DiagnosticsBridge } from '../../diagnostics/diagnostics-bridge.ts'
import type { PackDownloadSessions } from '../../packs/pack-download-sessions.ts'
import { registerPublishingBridge } from '../../publishing/channel/publishing-bridge.ts'
import { PublishingJournal } from '../../publishing/journal/publishing-journal.ts'
import { PublishingManager } from '../../publishing/manager/publishing-manager.ts'
import { PublishingScenes } from '../../publishing/manager/publishing-scenes.ts'
import { PublishingPackStore } from '../../publishing/scripts/publishing-pack-store.ts'
import { resolveSender } from '../console/console-windows.ts'
import { PLATFORMS } from '../platforms.ts'
import { buildUnattendedPublishing } from './publishing-queue-services.ts'
import { addResultVerifiers, RESULT_RULES } from './publishing-results.ts'
import type { ChannelRegistrar } from './update-guard.ts'
import type { PublishingWork } from './work-services.ts'

export interface PublishingServicesOptions extends SenderRule {
  ipc: ChannelRegistrar
  userData: string
  apiBase: string
  vault: CredentialVault
  diagnostics: Pick<DiagnosticsBridge, 'executionFailure' | 'observedFetch'>
  packSessions: Pick<PackDownloadSessions, 'current'>
  /** Adds the request evidence, and belongs to no operation: for the downloads of packs. */
  fetch: HttpFetch
  /** False while an update that the service ordered waits: nothing may begin by itself then. */
  startAllowed: () => boolean
}

/** Builds the road of a publishing task, from its channel down to the platforms' adapters. */
export function buildPublishingServices(options: PublishingServicesOptions): PublishingWork {
  const { ipc, userData, apiBase, vault, diagnostics, startAllowed } = options
  const { allowedSenders, devUrl } = options
  const adapters = Object.fromEntries(
    PLATFORMS.map((platform) => [
      platform.platformKey,
      platform.createAdapter({ apiBase, fetch: options.fetch }),
    ]),
  )
  const scenes = new PublishingScenes()
  const journal = new PublishingJournal({
    root: join(userData, 'publishing-journal'),
    encryption: safeStorage,
    readCheckpoint: RESULT_RULES.readReceiptCheckpoint,
  })
  const packStore = new PublishingPackStore({
    root: join(userData, 'publishing-packs'),
    apiBase,
    getSession: () => options.packSessions.current(),
    fetch: options.fetch,
  })
  packStore.start()
  const onDiagnostic = diagnostics.executionFailure
  const manager = new PublishingManager({
    packStore,
    journal,
    vault,
    adapters,
    claimReaders: PLATFORMS.flatMap(({ claimReaders = [] }) => claimReaders),
    results: RESULT_RULES,
    scenes,
    onDiagnostic,
    startAllowed,
  })
  addResultVerifiers({ manager, journal, packStore, onDiagnostic, startAllowed })
  const { queue, plans, dailyLimits } = buildUnattendedPublishing({
    userData,
    manager,
    journal,
    adapters,
    startAllowed,
  })
  const channel = registerPublishingBridge({
    ipc,
    allowedSenders,
    devUrl,
    apiBase,
    fetch: diagnostics.observedFetch,
    resolveSender,
    manager,
    journal,
    queue,
    plans,
  })
  return {
    publishingQueue: queue,
    publishing: manager,
    publishingJournal: journal,
    publishingScenes: scenes,
    busy: () => plans.busy() || manager.busy() || queue.busy(),
    isAtWork: () => manager.busy(),
    isHeldUp: () => manager.isHeldUp(),
    endAccount: (ownerId, accountId) => manager.endAccount(ownerId, accountId),
    queueHealth: (windowId, ownerId) => channel.health(windowId, ownerId),
    control: (kind, windowId, context) => channel.control(kind, windowId, context),
    async drain() {
      await plans.drain()
      await dailyLimits.drain()
    },
    releaseUpdate() {
      queue.releaseUpdate()
      manager.releaseUpdate()
    },
    detach: (windowId) => channel.detach(windowId),
    dispose: () => channel.dispose(),
    scriptsHealth: () => packStore.health(),
    refreshScripts: () => packStore.refresh(),
    packSessionChanged: () => void packStore.sessionChanged(),
    disposePacks: () => packStore.dispose(),
  }
}
