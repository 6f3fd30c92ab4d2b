import {
  parseChannelRequest,
  type BridgeReply,
  type ChannelFailures,
  type SendRequest,
} from './channel.ts'

/** The client's own update: what is known, a check, the installation. Takes no token. */
export const UPDATE_CHANNEL = 'vyr:update'

export type UpdateStatus =
  | 'idle'
  | 'checking'
  | 'current'
  /** The service offers no updates at present. */
  | 'disabled'
  | 'verifying-cache'
  | 'downloading'
  | 'verifying-download'
  /** The installer lies verified on this computer. */
  | 'ready'
  | 'installing'
  | 'error'
  | 'unsupported'

/** Why this way of running the client can't install updates. */
export type UpdateUnsupportedReason =
  | 'unpackaged'
  | 'package-smoke'
  | 'platform-unsupported'
  | 'runtime'

/** The work that a ready update waits for. */
export type UpdateBlockReason =
  | 'platform-login-check'
  | 'publishing'
  | 'monitoring'
  | 'platform-window'
  | 'native-work'

export interface DesktopRelease {
  /** The source revision that the release was built from; `revision` repeats it. */
  id: string
  revision: string
  version: string
  publishedAt: string
  /** Of the installer. */
  sha256: string
  bytes: number
  url: string
}

export const DOWNLOAD_STATUSES = [
  'verifying-cache',
  'downloading',
  'verifying-download',
  'ready',
  'failed',
  'interrupted',
] as const

/** What lay on this computer: nothing, the installer, or the beginning of one. */
export const DOWNLOAD_CACHE_STATES = [
  'checking',
  'miss',
  'invalid',
  'complete',
  'partial',
  'complete-partial',
] as const

/** One attempt to get a release's installer, from the cache or from the network. */
export type DownloadRecord = DownloadCause & {
  id: string
  revision: string
  sha256: string
  expectedBytes: number
  startedAt: string
  updatedAt: string
  status: (typeof DOWNLOAD_STATUSES)[number]
  cache: (typeof DOWNLOAD_CACHE_STATES)[number]
  cachedBytes: number
  reusedBytes: number
  downloadedBytes: number
  requestCount: 0 | 1
  httpStatus?: number
  /** The byte from which the rest was requested. */
  rangeOffset: number
  /** False while bytes may be missing from the counts, and for ever after a crash. */
  measurementComplete: boolean
}

export type DownloadCause =
  | { trigger: 'automatic' | 'manual'; commandId?: undefined }
  /** The service ordered it with this command. */
  | { trigger: 'remote'; commandId: string }

/** The scripts with which the host drives the platforms' editors. */
export interface PublishingScriptsHealth {
  enabled: boolean
  /** What was fetched could not be kept. */
  blocked: boolean
  lastRefreshAt?: string
  lastRefreshStatus?: string
  packs: {
    platformKey: string
    contract: number
    source: 'pack' | 'builtin'
    sequence: number
    sha256?: string
    createdAt?: string
  }[]
}

/** All that the client tells about its own updates. */
export interface UpdateSnapshot {
  status: UpdateStatus
  /** Whole percent of the present status. */
  progress: number
  /** What to tell the user now. */
  message: string
  /** When the service was last asked; empty before the first time. */
  checkedAt: string
  /** What the service offered last; also the release that is installed already. */
  release: DesktopRelease | null
  title: string
  notes: string
  /** Whether the service offers updates. This and its number are missing before the first check. */
  enabled?: boolean
  configVersion?: number
  supported: boolean
  unsupportedReason?: UpdateUnsupportedReason
  installedVersion: string
  installedRevision: string
  installedPublishedAt: string
  /** Only a ready update waits for anything. */
  blockedReason: UpdateBlockReason | null
  download?: DownloadRecord
  /** The latest attempts, newest first. */
  downloadHistory: DownloadRecord[]
  publishingScripts?: PublishingScriptsHealth
}

type Reply = Promise<BridgeReply<UpdateSnapshot>>

/** Every answer tells how things stand afterwards. */
export interface UpdateFacet {
  status(): Reply
  /** Looks for a release, fetches it and offers it; answers when the user has decided. */
  check(): Reply
  /** Offers the ready release; answers when the user has decided. */
  install(): Reply
}

export function updateFacet(send: SendRequest): UpdateFacet {
  const ask = (action: UpdateAction) => send({ action }) as Reply
  return {
    status: () => ask('status'),
    check: () => ask('check'),
    install: () => ask('install'),
  }
}

export const UPDATE_FAILURES: ChannelFailures = {
  sender: { code: 'UPDATE_FORBIDDEN', message: '此页面不能操作客户端更新' },
  request: { code: 'UPDATE_INVALID', message: '更新操作无效' },
  general: { code: 'UPDATE_FAILED', message: '更新操作未完成，请重试' },
}

const ACTIONS = ['status', 'check', 'install'] as const
export type UpdateAction = (typeof ACTIONS)[number]

export function parseUpdateRequest(value: unknown): UpdateAction {
  return parseChannelRequest(value, ACTIONS, ['action'], UPDATE_FAILURES).action
}
