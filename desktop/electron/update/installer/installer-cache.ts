import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { open } from 'node:fs/promises'
import { join } from 'node:path'
import type { ReleaseChannel } from '../release/release-channels.ts'
import type { SignedRelease } from '../release/release-signature.ts'
import { fileSize, type UpdateFolder } from '../update-folder.ts'
import type { verifyWindowsSignature } from './windows-signature.ts'

export interface InstallerCacheOptions {
  folder: UpdateFolder
  channel: ReleaseChannel
  /** Certificates of which one must have signed every Windows installer, if there are any. */
  trustedSigners?: readonly string[]
  verifySignature: typeof verifyWindowsSignature
}

/** The installers on this computer, named by their digests. Those of earlier releases stay. */
export class InstallerCache {
  readonly folder: UpdateFolder

  private readonly options: InstallerCacheOptions

  constructor(options: InstallerCacheOptions) {
    this.folder = options.folder
    this.options = options
  }

  path({ sha256 }: SignedRelease): string {
    return join(this.folder.root, sha256 + this.options.channel.extension)
  }

  /** Whether the release's installer lies here, whole and fit to run. */
  async isValid(release: SignedRelease): Promise<boolean> {
    const path = this.path(release)
    return (
      (await fileSize(path)) === release.bytes &&
      (await fileDigest(path)) === release.sha256 &&
      (await this.beginsRightly(path)) &&
      (await this.isTrusted(path))
    )
  }

  private async beginsRightly(path: string): Promise<boolean> {
    const magic = Buffer.from(this.options.channel.magic, 'latin1')
    const file = await open(path)
    try {
      const { buffer } = await file.read(Buffer.alloc(magic.length), 0, magic.length, 0)
      return buffer.equals(magic)
    } finally {
      await file.close()
    }
  }

  private async isTrusted(path: string): Promise<boolean> {
    const { channel, trustedSigners, verifySignature } = this.options
    if (channel.platform !== 'win32-x64' || !trustedSigners) return true
    return verifySignature(path, trustedSigners).then(
      () => true,
      () => false,
    )
  }
}

/** The SHA-256 digest of a file of any size, read piece by piece. */
export async function fileDigest(path: string): Promise<string> {
  const hash = createHash('sha256')
  for await (const piece of createReadStream(path)) hash.update(piece as Buffer)
  return hash.digest('hex')
}
