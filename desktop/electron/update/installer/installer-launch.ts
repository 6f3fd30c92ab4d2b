import { constants } from 'node:fs'
import { access } from 'node:fs/promises'
import { installLinuxAppImageUpdate } from './appimage-update.ts'
import { startAccompanied, startDetached, type StartProcess } from './detached-process.ts'
import type { ReleaseChannelId } from '../release/release-channels.ts'

export interface LaunchOptions {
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

export interface DebUpdateOptions {
  start?: StartProcess
  quit: () => void
  /** Programs that run another one with an administrator's rights, the preferred one first. */
  elevationPrograms?: readonly string[]
}

/** The system asks for an administrator's password; the installation then runs on without the host. */
export async function installLinuxDebUpdate(
  path: string,
  { start = startAccompanied, quit, elevationPrograms = ['pkexec'] }: DebUpdateOptions,
): Promise<void> {
  let failure: unknown = new Error('DESKTOP_UPDATE_LAUNCH_FAILED')
  if (!path.endsWith('.deb')) throw failure
  await access(path, constants.R_OK)
  for (const program of elevationPrograms) {
    try {
      await start(program, ['dpkg', '-i', path])
    } catch (error) {
      failure = error
      continue
    }
    quit()
    return
  }
  throw failure
}
