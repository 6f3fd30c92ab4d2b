import { lstat, mkdir, statfs } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { readBounded, writeAtomic } from '../core/atomic-file.ts'

/**
 * The folder of installers and of what happened to them. What lies in it gets executed, so a link that
 * leads elsewhere is refused, in its place as well as inside.
 */
export class UpdateFolder {
  readonly root: string

  constructor(root: string) {
    this.root = root
  }

  async ensureRoot(): Promise<void> {
    await mkdir(this.root, { recursive: true, mode: 0o700 })
    if (!(await lstat(this.root)).isDirectory()) throw new Error('the update folder is a link')
  }

  /** What the disk still takes. On Windows the installer unpacks among the temporary files, maybe on another. */
  async freeBytes(): Promise<number> {
    const places = process.platform === 'win32' ? [this.root, tmpdir()] : [this.root]
    const disks = places.map(async (path) => {
      const disk = await statfs(path).catch(() => undefined)
      // Some network drives don't tell.
      return disk && disk.blocks > 0 ? disk.bavail * disk.bsize : Infinity
    })
    return Math.min(...(await Promise.all(disks)))
  }

  /** The rows of a list, none if it was never written. Throws for a file that isn't exactly such a list. */
  async readList<Row>(
    name: string,
    limits: { bytes: number; rows: number },
    isRow: (value: unknown) => value is Row,
  ): Promise<Row[]> {
    await this.ensureRoot()
    const content = await readBounded(join(this.root, name), limits.bytes)
    if (!content) return []
    const list: unknown = JSON.parse(content.toString())
    if (!Array.isArray(list) || list.length > limits.rows || !list.every(isRow)) {
      throw new Error(`${name} is damaged`)
    }
    return list
  }

  async writeList(name: string, rows: readonly unknown[]): Promise<void> {
    // As it stands now: rows may change while the folder is looked at.
    const text = JSON.stringify(rows)
    await this.ensureRoot()
    await writeAtomic(join(this.root, name), text)
  }
}

/** A file's size, or undefined when there is none. Throws for anything but a plain file. */
export async function fileSize(path: string): Promise<number | undefined> {
  try {
    const found = await lstat(path)
    if (!found.isFile()) throw new Error('not a plain file')
    return found.size
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
    throw error
  }
}
