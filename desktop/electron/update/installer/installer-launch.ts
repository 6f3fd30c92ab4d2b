import { constants } from 'node:fs'
import { access } from 'node:fs/promises'
import { installLinuxAppImageUpdate } from './appimage-update.ts'
import { startAccompanied, startDetached, type StartProcess } from './detached-process.ts'
import type { ReleaseChannelId } from '../release/release-channels.ts'

export interface LaunchOptions {
  /** The installer's, as it was signed. */
  sha256: string
  platform: NodeJS.Platform
  /** Installs without asking anything, where the system allows it. */
  silent?: boolean
  /** The path of the running AppImage. */
  appImage?: string
  channel?: ReleaseChannelId
  start?: StartProcess
  quit: () => void
}

/** Starts a verified installer and ends the host. Fails, with the host running on, if it can't start. */
export async function launchDesktopUpdate(path: string, options: LaunchOptions): Promise<void> {
  const { platform, silent = false, appImage = process.env.APPIMAGE, channel, quit } = options
  if (platform === 'win32') {
    const { start = startDetached } = options
    await start(path, silent ? ['/S', '--updated', '--force-run'] : [], { hidden: silent })
    quit()
  } else if (platform !== 'linux') {
    throw new Error('platform-unsupported')
  } else if (channel === 'linux-x64-deb' || (!appImage && path.endsWith('.deb'))) {
    await installLinuxDebUpdate(path, options)
  } else {
    await installLinuxAppImageUpdate(path, { ...options, appImage })
  }
}

/**
 * What runs with an administrator's rights. Asking for the password may take minutes, in which any program
 * of the user can replace the download. So it is copied where only root can write, and the copy must be
 * what was signed.
 */
const INSTALL_SIGNED_COPY = `set -eu
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cp -- "$1" "$folder/update.deb"
echo "$2  $folder/update.deb" | sha256sum --check --status
dpkg -i "$folder/update.deb"`

export interface DebUpdateOptions {
  sha256: string
  start?: StartProcess
  quit: () => void
  /** Programs that run another one with an administrator's rights, the preferred one first. */
  elevationPrograms?: readonly string[]
}

/** The system asks for an administrator's password; the installation then runs on without the host. */
export async function installLinuxDebUpdate(
  path: string,
  { sha256, start = startAccompanied, quit, elevationPrograms = ['pkexec'] }: DebUpdateOptions,
): Promise<void> {
  let failure: unknown = new Error('DESKTOP_UPDATE_LAUNCH_FAILED')
  if (!path.endsWith('.deb')) throw failure
  await access(path, constants.R_OK)
  for (const program of elevationPrograms) {
    try {
      await start(program, ['/bin/sh', '-c', INSTALL_SIGNED_COPY, 'vyr-update', path, sha256])
    } catch (error) {
      failure = error
      continue
    }
    quit()
    return
  }
  throw failure
}
