import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { open } from 'node:fs/promises'
import { join } from 'node:path'
import type { ReleaseChannel } from '../release/release-channels.ts'
import type { SignedRelease } from '../release/release-signature.ts'
import { fileSize, type UpdateFolder } from '../update-folder.ts'
import { noRoomError } from '../update-messages.ts'
import type { verifyWindowsSignature } from './windows-signature.ts'

/** What stays free on the disk: logins and records have to be written too. */
const SPARE_BYTES = 64 * 1024 * 1024
/**
 * What a Windows installer takes while it works, in its own sizes: somewhat more than installer.nsh asks
 * for, so that no client ends for an installer that then refuses. On Linux one that finds no room leaves
 * the old client as it was.
 */
const WINDOWS_WORK_SIZES = 6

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

  /** Throws unless the release's installer can do its work now. */
  async requireInstallable(release: SignedRelease): Promise<void> {
    if (!(await this.isValid(release))) throw new Error('the installer is damaged')
    await this.requireRoom(release)
  }

  /** Throws where the disk doesn't take what is missing of an installer and then its work. */
  async requireRoom({ bytes }: SignedRelease, missingBytes = 0): Promise<void> {
    const { folder, channel } = this.options
    const workBytes = channel.platform === 'win32-x64' ? bytes * WINDOWS_WORK_SIZES : 0
    if ((await folder.freeBytes()) < missingBytes + workBytes + SPARE_BYTES) throw noRoomError()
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
