import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { BrowserWindow } from 'electron'
import type { LoadedImage } from '../../../publishing/content/prepared-content.ts'
import { imageExtension } from '../../../publishing/window/images/image-file.ts'
import { makePrivateFolder, PRIVATE_FILE, removePrivateFolder } from '../douyin-private-folders.ts'

const FILE_NAMES = { batch: 'note', cover: 'cover' }

/**
 * The temporary files of one window. The page reads them whenever it likes, also after a person has
 * taken it over, so they go with the window and not with the run.
 */
export class WindowFiles {
  private readonly window: BrowserWindow
  private readonly folders = new Set<string>()
  private removal: Promise<unknown> = Promise.resolve()
  private isGone: boolean

  constructor(window: BrowserWindow) {
    this.window = window
    this.isGone = window.isDestroyed()
    if (this.isGone) return
    const onGone = () => {
      this.isGone = true
      void this.removeIfGone()
    }
    window.once('closed', onGone)
    window.webContents.once('destroyed', onGone)
  }

  adopt(folder: string): void {
    this.folders.add(folder)
    void this.removeIfGone()
  }

  /** Answers their paths, in order. */
  async write(purpose: keyof typeof FILE_NAMES, images: readonly LoadedImage[]): Promise<string[]> {
    const folder = await makePrivateFolder(purpose)
    const paths: string[] = []
    try {
      for (const [index, { mime, base64 }] of images.entries()) {
        const path = join(folder, `${FILE_NAMES[purpose]}-${index + 1}.${imageExtension(mime)}`)
        await writeFile(path, Buffer.from(base64, 'base64'), PRIVATE_FILE)
        paths.push(path)
      }
      return paths
    } finally {
      // Only now: a window that closed meanwhile would have had the folder removed under the writing.
      this.adopt(folder)
    }
  }

  async removeIfGone(): Promise<void> {
    if (!this.isGone && !this.window.isDestroyed()) return
    this.removal = Promise.all([this.removal, ...[...this.folders].map(removePrivateFolder)])
    this.folders.clear()
    await this.removal
  }
}
