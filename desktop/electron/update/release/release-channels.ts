import type { UpdateUnsupportedReason } from '#bridge/update-channel.ts'

/**
 * The ways in which a release reaches users, each with an installer of its own. Nothing else ties a
 * channel to its files. `kind` and `platform` are part of what is signed, so they never change.
 */
const DESKTOP_RELEASE_CHANNELS = {
  'win32-x64': {
    kind: 'vyr-desktop-installer',
    platform: 'win32-x64',
    extension: '.exe',
    magic: 'MZ',
    releaseFile: 'release.json',
    downloadPath: (id: string) => `/downloads/VYR-Desktop-Setup-${id}.exe`,
    feedQuery: '',
  },
  'linux-x64-appimage': {
    kind: 'vyr-desktop-appimage',
    platform: 'linux-x64',
    extension: '.AppImage',
    magic: '\x7fELF',
    releaseFile: 'release-linux-x64.json',
    downloadPath: (id: string) => `/downloads/VYR-Desktop-${id}.AppImage`,
    feedQuery: 'platform=linux-x64&artifact=appimage',
  },
  'linux-x64-deb': {
    kind: 'vyr-desktop-deb',
    platform: 'linux-x64',
    extension: '.deb',
    magic: '!<arch>\n',
    releaseFile: 'release-linux-x64-deb.json',
    downloadPath: (id: string) => `/downloads/VYR-Desktop-${id}.deb`,
    feedQuery: 'platform=linux-x64&artifact=deb',
  },
} as const

export type ReleaseChannelId = keyof typeof DESKTOP_RELEASE_CHANNELS

export interface ReleaseChannel {
  readonly kind: string
  readonly platform: string
  /** Of an installer's file name. */
  readonly extension: string
  /** How every installer begins. */
  readonly magic: string
  /** Names the file in which the service keeps the channel's newest release. */
  readonly releaseFile: string
  readonly downloadPath: (releaseId: string) => string
  readonly feedQuery: string
}

export function resolveDesktopReleaseChannel(id: string = 'win32-x64'): ReleaseChannel {
  if (!Object.hasOwn(DESKTOP_RELEASE_CHANNELS, id)) {
    throw new Error('DESKTOP_RELEASE_SIGNATURE_INVALID')
  }
  return DESKTOP_RELEASE_CHANNELS[id as ReleaseChannelId]
}

export interface HostPlatform {
  platform: NodeJS.Platform
  arch: NodeJS.Architecture
  /** The path of the running AppImage, as its own start-up code tells it. */
  appImage?: string
}

/** The channel that fits how this client was installed; undefined where there is none. */
function desktopUpdateChannel({
  platform,
  arch,
  appImage,
}: HostPlatform): ReleaseChannelId | undefined {
  if (!isPackagedRuntimeHost(platform, arch)) return undefined
  if (platform === 'win32') return 'win32-x64'
  return appImage ? 'linux-x64-appimage' : 'linux-x64-deb'
}

/** Whether installers exist for such a computer. */
export function isPackagedRuntimeHost(platform: string, arch: string): boolean {
  return (platform === 'win32' || platform === 'linux') && arch === 'x64'
}

export type UpdateCapability =
  | { supported: true; channel: ReleaseChannelId }
  | { supported: false; reason: UpdateUnsupportedReason; channel?: undefined }

/** Whether this run of the client may install updates, and from where. */
export function desktopUpdateCapability(
  host: HostPlatform & { packaged: boolean; packageSmoke: boolean },
): UpdateCapability {
  if (!host.packaged) return { supported: false, reason: 'unpackaged' }
  if (host.packageSmoke) return { supported: false, reason: 'package-smoke' }
  const channel = desktopUpdateChannel(host)
  return channel
    ? { supported: true, channel }
    : { supported: false, reason: 'platform-unsupported' }
}
