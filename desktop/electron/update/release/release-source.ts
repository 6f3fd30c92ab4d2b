import type { HttpFetch } from '../../core/http.ts'
import type { InstalledIdentity } from './installed-identity.ts'
import type { ReleaseChannel } from './release-channels.ts'
import { loadUpdateFeed, type UpdateFeed } from './release-feed.ts'
import { verifyDesktopRelease, type SignedRelease } from './release-signature.ts'

export interface ReleaseSourceOptions {
  apiBase: string
  channel: ReleaseChannel
  /** The vendor's public keys by key id. */
  keys: Readonly<Record<string, string>>
  installed: InstalledIdentity
  fetch: HttpFetch
}

export interface LatestRelease {
  feed: UpdateFeed
  /** The release to update to, if there is one. */
  newer?: SignedRelease
}

/** Knows what to update to. What the service offers counts only with the vendor's signature. */
export class ReleaseSource {
  private readonly options: ReleaseSourceOptions

  constructor(options: ReleaseSourceOptions) {
    this.options = options
  }

  /** Asks the service afresh. */
  async latest(signal: AbortSignal): Promise<LatestRelease> {
    const { channel, keys, installed } = this.options
    const feed = await loadUpdateFeed({ ...this.options, signal })
    const { enabled, release } = feed
    if (!enabled || !release || !isNewer(release, installed)) return { feed }
    const newer = verifyDesktopRelease(release, keys, channel)
    return { feed: { ...feed, release: newer }, newer }
  }
}

/** A build that doesn't know its own time is never updated: it could be the newest. */
function isNewer(
  release: { revision: string; publishedAt: string },
  installed: InstalledIdentity,
): boolean {
  return (
    release.revision !== installed.revision &&
    Date.parse(release.publishedAt) > Date.parse(installed.publishedAt)
  )
}

export function isSameRelease(
  one: { id: string; sha256: string },
  other: { id: string; sha256: string },
): boolean {
  return one.id === other.id && one.sha256 === other.sha256
}
