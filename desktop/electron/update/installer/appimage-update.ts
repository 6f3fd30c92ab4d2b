import { constants } from 'node:fs'
import { access, chmod, copyFile, open, rename, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { startAfterHost, type StartProcess } from './detached-process.ts'

const EXECUTABLE = 0o755

export interface AppImageUpdateOptions {
  /** The AppImage that runs now. */
  appImage?: string
  start?: StartProcess
  quit: () => void
  clock?: () => number
}

/** Puts a new AppImage in the place of the running one, starts it and ends the host. */
export async function installLinuxAppImageUpdate(
  downloaded: string,
  { appImage, start = startAfterHost, quit, clock = Date.now }: AppImageUpdateOptions,
): Promise<void> {
  if (!appImage || !downloaded) throw new Error('LINUX_UPDATE_NOT_APPIMAGE')
  await access(downloaded, constants.R_OK)
  await replaceAppImage(appImage, downloaded, clock())
  await start(appImage, [])
  quit()
}

/** The former AppImage stays beside the new one until the next update. */
async function replaceAppImage(appImage: string, downloaded: string, now: number): Promise<void> {
  const staging = join(dirname(appImage), `.${basename(appImage)}.update-${now}`)
  const backup = `${appImage}.previous`
  try {
    await copyFile(downloaded, staging)
    await chmod(staging, EXECUTABLE)
    await flush(staging)
    await rm(backup, { force: true })
    await rename(appImage, backup)
    try {
      await rename(staging, appImage)
      await chmod(appImage, EXECUTABLE)
    } catch (error) {
      await rename(backup, appImage).catch(() => {})
      throw error
    }
  } catch (error) {
    await rm(staging, { force: true }).catch(() => {})
    throw error
  }
}

/** Without it a power cut may leave the user with an empty client. */
async function flush(path: string): Promise<void> {
  const file = await open(path, 'r+')
  await file.sync().finally(() => file.close())
}
