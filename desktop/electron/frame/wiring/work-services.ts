import type { PublishingScriptsHealth } from '#bridge/update-channel.ts'
import type { SceneRegistry } from '../../diagnostics/remote-work.ts'
import type { ControlCommandContext } from '../../link/control-command.ts'
import type { UpdateFenceServices } from '../../update/remote/update-fence.ts'

/** What the frame asks of the publishing services, which stand together behind one handle. */
export interface PublishingWork extends Pick<
  UpdateFenceServices,
  'publishingQueue' | 'publishing' | 'publishingJournal'
> {
  publishingScenes: SceneRegistry & { stopForUpdate: () => void }
  /** Anything runs, or is about to. */
  busy: () => boolean
  /** A task is being worked on. */
  isAtWork: () => boolean
  /** What keeps it busy may take hours, and nobody can hurry it. */
  isHeldUp: () => boolean
  /** Stops what uses the account's login, and completes once its windows are closed. */
  endAccount: (ownerId: string, accountId: string) => Promise<void>
  queueHealth: (windowId: number, ownerId: string) => unknown
  scriptsHealth: () => Promise<PublishingScriptsHealth>
  refreshScripts: () => Promise<boolean>
  /** Somebody else's login now serves for downloads. */
  packSessionChanged: () => void
  control: (
    kind: string,
    windowId: number,
    context: ControlCommandContext & { finished?: () => void },
  ) => Promise<boolean>
  /** Completes when plans and daily limits are saved. */
  drain: () => Promise<void>
  /** Takes new work again after an update that did not install. */
  releaseUpdate: () => void
  detach: (windowId: number) => void
  /** The downloads of scripts, which end before any channel. */
  disposePacks: () => void
  dispose: () => void
}

/** The same for monitoring and training. */
export interface MonitoringWork extends Pick<UpdateFenceServices, 'monitoring' | 'training'> {
  busy: () => boolean
  controlHealth: (windowId: number, ownerId: string) => unknown
  scriptsHealth: () => unknown
  refreshScripts: () => Promise<boolean>
  packSessionChanged: () => void
  /** Brings plans and engine states up to date. May fail. */
  refreshStatus: (windowId: number, context: ControlCommandContext) => Promise<unknown>
  control: (kind: string, windowId: number, context: ControlCommandContext) => Promise<boolean>
  releaseUpdate: () => void
  detach: (windowId: number) => void
  disposePacks: () => void
  dispose: () => void
}
