import { UserFacingError } from '#bridge/user-facing-error.ts'
import type {
  DownloadCause,
  DownloadRecord,
  UpdateBlockReason,
  UpdateSnapshot,
  UpdateStatus,
  UpdateUnsupportedReason,
} from '#bridge/update-channel.ts'
import { httpFetch, type HttpFetch } from '../core/http.ts'
import { KeyedChain } from '../core/keyed-chain.ts'
import { apiOrigin } from '../core/service-origin.ts'
import { RELEASE_KEYS } from '../core/settings/public-keys.ts'
import { every } from '../core/timers.ts'
import { UpdateDownloadLog } from './installer/download-log.ts'
import type { InstalledIdentity } from './release/installed-identity.ts'
import { InstallerCache } from './installer/installer-cache.ts'
import { InstallerTransfer } from './installer/installer-transfer.ts'
import { resolveDesktopReleaseChannel, type ReleaseChannelId } from './release/release-channels.ts'
import type { OfferedRelease, SignedRelease } from './release/release-signature.ts'
import { isSameRelease, ReleaseSource } from './release/release-source.ts'
import { UpdateFolder } from './update-folder.ts'
import {
  BLOCK_MESSAGES,
  desktopUpdateUnsupportedMessage,
  INSTALL_FAILED_MESSAGE,
  INSTALLER_REUSED_MESSAGE,
  STATUS_MESSAGES,
} from './update-messages.ts'
import { verifyWindowsSignature } from './installer/windows-signature.ts'

const CHECK_MS = 30 * 60_000
const OFFER_MS = 15_000

export interface DesktopUpdaterOptions {
  /** A folder of the updater's own. */
  root: string
  apiBase: string
  installed: InstalledIdentity
  supported: boolean
  unsupportedReason?: UpdateUnsupportedReason
  channel?: ReleaseChannelId
  /** Asks the user whether to update now. Aborting the signal closes the question. */
  confirm: (snapshot: UpdateSnapshot, signal: AbortSignal) => Promise<boolean>
  /** Starts a verified installer, which ends the host. Completes once it has started. */
  launch: (path: string, silent: boolean, sha256: string) => Promise<void>
  /** What an installation has to wait for, if anything. */
  getBlockReason: () => UpdateBlockReason | undefined
  fetch?: HttpFetch
  clock?: () => number
  verifySignature?: typeof verifyWindowsSignature
  /** The vendor's public keys by key id. */
  keys?: Readonly<Record<string, string>>
}

/** An installation that the service ordered. */
export interface RemoteInstallation {
  /** Installs whatever the client is doing. */
  force: boolean
  /** Throws once the order no longer stands. */
  assertCurrent: () => void
  /** Ends all work of the client, which takes no new from here on. */
  prepare: () => Promise<void>
  /** The last step before there is no way back. */
  beforeLaunch: () => Promise<void>
}

export interface UpdaterState {
  readonly status: UpdateStatus
  readonly progress: number
  readonly message: string
  readonly checkedAt: string
  readonly release: OfferedRelease | null
  readonly title: string
  readonly notes: string
  readonly enabled?: boolean
  readonly configVersion?: number
}

/**
 * Keeps the client current: looks for a newer release, fetches its installer, offers it to the user and
 * starts it. A release that the service orders to install takes the same road without the user.
 */
export class DesktopUpdater {
  readonly installed: InstalledIdentity
  readonly supported: boolean
  readonly folder: UpdateFolder
  readonly downloadLog: UpdateDownloadLog
  readonly getBlockReason: () => UpdateBlockReason | undefined
  state: UpdaterState
  /** The client takes no new work any more. */
  installing = false
  /** The service has ordered an update: until that has ended, the user is neither asked nor heard. */
  remotePending = false
  remoteMessage = ''
  /** The attempt to get an installer that the present state results from. */
  downloadRecord: DownloadRecord | undefined
  /** The offer to the user that is under way. */
  confirmation: Promise<UpdateSnapshot> | undefined

  private readonly options: DesktopUpdaterOptions
  private readonly unsupportedReason: UpdateUnsupportedReason | undefined
  private readonly apiBase: string
  private readonly fetch: HttpFetch
  private readonly clock: () => number
  private readonly source: ReleaseSource
  private readonly cache: InstallerCache
  private readonly checks = new KeyedChain()
  private readonly stopping = new AbortController()
  private stopTimers: (() => void)[] = []
  private dialog: AbortController | undefined
  /** The digest of the release that the user doesn't want now. */
  private dismissed = ''

  constructor(options: DesktopUpdaterOptions) {
    const { installed, supported } = options
    const channel = resolveDesktopReleaseChannel(options.channel)
    this.options = options
    this.installed = installed
    this.supported = supported
    this.unsupportedReason = supported ? undefined : (options.unsupportedReason ?? 'runtime')
    this.getBlockReason = options.getBlockReason
    this.apiBase = apiOrigin(options.apiBase)
    this.fetch = options.fetch ?? httpFetch
    this.clock = options.clock ?? Date.now
    this.source = new ReleaseSource({
      apiBase: this.apiBase,
      channel,
      keys: options.keys ?? RELEASE_KEYS,
      installed,
      fetch: this.fetch,
    })
    this.folder = new UpdateFolder(options.root)
    this.downloadLog = new UpdateDownloadLog({ folder: this.folder, clock: this.clock })
    this.cache = new InstallerCache({
      folder: this.folder,
      channel,
      trustedSigners: installed.trustedSigners,
      verifySignature: options.verifySignature ?? verifyWindowsSignature,
    })
    this.state = {
      status: supported ? 'idle' : 'unsupported',
      progress: 0,
      message: this.unsupportedReason
        ? desktopUpdateUnsupportedMessage(this.unsupportedReason)
        : STATUS_MESSAGES.idle,
      checkedAt: '',
      release: null,
      title: '',
      notes: '',
    }
  }

  /** Checks now and every half hour, and offers a ready release until the user has decided. */
  start(): void {
    if (!this.supported || this.stopped || this.stopTimers.length > 0) return
    this.stopTimers = [
      every(CHECK_MS, () => {
        // A check may wait for the user's answer for days; those that follow must not pile up.
        if (!this.checks.busy()) void this.check()
      }),
      every(OFFER_MS, () => {
        const { status, release } = this.state
        if (status !== 'ready' || this.installing || release?.sha256 === this.dismissed) return
        this.offer().catch(() => {})
      }),
    ]
    void this.check()
  }

  dispose(): void {
    this.stopping.abort()
    for (const stop of this.stopTimers) stop()
    this.cancelOffer()
  }

  snapshot(): UpdateSnapshot {
    const { installed, supported, unsupportedReason, downloadRecord } = this
    const { status, release } = this.state
    const blockedReason = (status === 'ready' && this.getBlockReason()) || null
    return {
      ...this.state,
      message: this.describe(blockedReason),
      release: release && { ...release },
      supported,
      unsupportedReason,
      installedVersion: installed.version,
      installedRevision: installed.revision,
      installedPublishedAt: installed.publishedAt,
      blockedReason,
      download: downloadRecord && { ...downloadRecord },
      downloadHistory: this.downloadLog.snapshot(),
    }
  }

  /**
   * Looks for a newer release and fetches it. Answers once the user, if asked, has decided. Never fails:
   * the state tells what went wrong.
   */
  check(cause: DownloadCause = { trigger: 'automatic' }): Promise<UpdateSnapshot> {
    return this.checks.run('check', async () => {
      const suppressed = this.remotePending && cause.trigger !== 'remote'
      if (!this.stopped && this.supported && !this.installing && !suppressed) {
        this.downloadRecord = undefined
        this.enter('checking')
        try {
          await this.update(cause)
        } catch (error) {
          if (!this.stopped) this.fail(error)
        }
      }
      return this.snapshot()
    })
  }

  /** Offers the ready release to the user. Whoever calls meanwhile gets the same answer. */
  async offer(): Promise<UpdateSnapshot> {
    if (this.remotePending) return this.snapshot()
    this.confirmation ??= this.confirmInstall().finally(() => (this.confirmation = undefined))
    return this.confirmation
  }

  /** Closes the question to the user as if the answer had been "later". */
  cancelOffer(): void {
    this.dialog?.abort()
  }

  /**
   * Installs the ready release on the service's order. True once the installer has started; false,
   * with nothing begun, when the client has work that the order must wait for.
   */
  async installRemote(installation: RemoteInstallation): Promise<boolean> {
    const { force, assertCurrent, prepare, beforeLaunch } = installation
    const { status, release } = this.state
    const ready = status === 'ready' && this.remotePending && !this.installing && !this.confirmation
    if (!ready || !release || this.stopped) throw new Error('update-not-ready')
    const revalidate = async (): Promise<SignedRelease> => {
      assertCurrent()
      const offered = await this.revalidate(release)
      assertCurrent()
      return offered
    }

    await revalidate()
    if (!force && this.getBlockReason()) return false
    this.installing = true
    try {
      await prepare()
      const offered = await revalidate()
      await beforeLaunch()
      assertCurrent()
      await this.launch(offered, true)
      return true
    } catch (error) {
      this.installing = false
      this.fail(error)
      throw error
    }
  }

  private get stopped(): boolean {
    return this.stopping.signal.aborted
  }

  private async update(cause: DownloadCause): Promise<void> {
    const { feed, newer } = await this.source.latest(this.stopping.signal)
    if (this.stopped) return
    this.state = { ...this.state, ...feed, checkedAt: new Date(this.clock()).toISOString() }
    if (!newer) {
      this.enter(feed.enabled ? 'current' : 'disabled')
      return
    }
    await this.download(newer, cause)
    const asked = cause.trigger === 'manual' || newer.sha256 !== this.dismissed
    if (cause.trigger !== 'remote' && asked) await this.offer()
  }

  private async download(release: SignedRelease, cause: DownloadCause): Promise<void> {
    const record = await this.downloadLog.begin(release, cause)
    this.downloadRecord = record
    this.enter('verifying-cache')
    const transfer = new InstallerTransfer({
      release,
      cache: this.cache,
      record,
      save: () => this.downloadLog.checkpoint(record),
      onProgress: (status, percent) => this.enter(status, { progress: percent }),
      apiBase: this.apiBase,
      fetch: this.fetch,
      signal: this.stopping.signal,
      clock: this.clock,
    })
    try {
      await transfer.run()
      record.status = 'ready'
      record.measurementComplete = true
    } catch (error) {
      record.status = this.stopped ? 'interrupted' : 'failed'
      if (record.requestCount === 0) record.measurementComplete = true
      throw error
    } finally {
      await this.downloadLog.checkpoint(record)
    }
    this.enter('ready', { progress: 100 })
  }

  private async confirmInstall(): Promise<UpdateSnapshot> {
    const { status, release } = this.state
    if (status === 'ready' && release && this.mayInstall()) {
      const offered = await this.refreshReady(release)
      if (offered && this.mayInstall() && (await this.ask(offered))) {
        await this.installApproved(offered)
      }
    }
    return this.snapshot()
  }

  /** Whether the user may decide now. */
  private mayInstall(): boolean {
    return !this.stopped && !this.installing && !this.remotePending && !this.getBlockReason()
  }

  /** The ready release as the service offers it now; undefined if there is no longer one to install. */
  private async refreshReady(ready: OfferedRelease): Promise<SignedRelease | undefined> {
    try {
      const { feed, newer } = await this.source.latest(this.stopping.signal)
      const { release, title, notes, enabled } = feed
      if (!newer || !isSameRelease(newer, ready)) {
        this.state = { ...this.state, release }
        this.enter(newer ? 'idle' : enabled ? 'current' : 'disabled')
        return undefined
      }
      this.state = { ...this.state, title, notes }
      await this.cache.requireInstallable(newer)
      return newer
    } catch (error) {
      // What can't be verified now is no more to be installed than what is wrong.
      this.fail(error)
      return undefined
    }
  }

  private async ask({ sha256 }: SignedRelease): Promise<boolean> {
    const dialog = new AbortController()
    this.dialog = dialog
    const approved = await this.options
      .confirm(this.snapshot(), dialog.signal)
      .finally(() => (this.dialog = undefined))
    // Closed by the service's order, the question has no answer.
    if (this.stopped || this.remotePending) return false
    if (!approved) this.dismissed = sha256
    return approved
  }

  private async installApproved(release: SignedRelease): Promise<void> {
    try {
      // The release may have been withdrawn while the user was thinking.
      const offered = await this.revalidate(release)
      if (!this.mayInstall()) return
      this.installing = true
      await this.launch(offered, false)
    } catch (error) {
      this.installing = false
      this.fail(error, INSTALL_FAILED_MESSAGE)
    }
  }

  /** Throws unless the service still offers the release and its installer can still do its work. */
  private async revalidate(release: OfferedRelease): Promise<SignedRelease> {
    const { newer } = await this.source.latest(this.stopping.signal)
    if (!newer || !isSameRelease(newer, release)) {
      throw new Error('the release is no longer offered')
    }
    await this.cache.requireInstallable(newer)
    return newer
  }

  private async launch(release: SignedRelease, silent: boolean): Promise<void> {
    this.enter('installing')
    await this.options.launch(this.cache.path(release), silent, release.sha256)
  }

  private fail(error: unknown, message = STATUS_MESSAGES.error): void {
    this.enter('error', { message: error instanceof UserFacingError ? error.message : message })
  }

  private enter(
    status: keyof typeof STATUS_MESSAGES,
    { progress = 0, message = STATUS_MESSAGES[status] } = {},
  ): void {
    this.state = { ...this.state, status, progress, message }
  }

  private describe(blockedReason: UpdateBlockReason | null): string {
    if (this.remotePending && this.remoteMessage) return this.remoteMessage
    if (blockedReason) return BLOCK_MESSAGES[blockedReason]
    const { status, message } = this.state
    const reused = status === 'ready' && this.downloadRecord?.requestCount === 0
    return reused ? INSTALLER_REUSED_MESSAGE : message
  }
}
