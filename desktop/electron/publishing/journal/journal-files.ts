import { lstat, readdir, rename, stat } from 'node:fs/promises'
import { isFileBusy, readBounded, writeAtomic } from '../../core/atomic-file.ts'
import { KeyedChain } from '../../core/keyed-chain.ts'
import { sleep } from '../../core/timers.ts'

const FILE_LIMIT_BYTES = 8 * 1024 * 1024
const READ_TRIES = 7
const MOVE_TRIES = 9

/** By path, for the whole process: Windows refuses to replace a file while we read it. */
const fileAccess = new KeyedChain()

/** The bytes of a record, or null when there is none. */
export function readRecordFile(path: string): Promise<Buffer | null> {
  return fileAccess.run(path, () =>
    whileBusy(READ_TRIES, () => readBounded(path, FILE_LIMIT_BYTES)),
  )
}

export function writeRecordFile(path: string, content: Uint8Array): Promise<void> {
  return writeAtomic(path, content, {
    move: (temporary) =>
      fileAccess.run(path, () => whileBusy(MOVE_TRIES, () => rename(temporary, path))),
    // A power cut must not take back the intent to submit once the service has heard of it.
    syncFolder: true,
  })
}

/** The names in a folder, in lower case; none when there is no folder. */
export async function listNames(folder: string): Promise<Set<string>> {
  const names = await readdir(folder).catch(unlessMissing)
  return new Set(names?.map((name) => name.toLowerCase()))
}

/** Changes with every name that comes or goes, and with the folder's rights; 0 without a folder. */
export async function changeTime(folder: string): Promise<number> {
  const stats = await stat(folder).catch(unlessMissing)
  return stats?.ctimeMs ?? 0
}

/** False for a link, a folder or nothing. */
export async function isRegularFile(path: string): Promise<boolean> {
  const stats = await lstat(path).catch(unlessMissing)
  return stats?.isFile() ?? false
}

export function unlessMissing(error: unknown): undefined {
  if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
  return undefined
}

async function whileBusy<T>(tries: number, work: () => Promise<T>): Promise<T> {
  for (let failures = 0; ; failures += 1) {
    try {
      return await work()
    } catch (error) {
      if (failures + 1 === tries || !isFileBusy(error)) throw error
      await sleep(7 + 13 * failures)
    }
  }
}
