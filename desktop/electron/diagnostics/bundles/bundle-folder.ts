import { readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'

export const BUNDLE_LIFETIME_MS = 7 * 24 * 60 * 60 * 1000
/** A write takes seconds. What is left of it after an hour belongs to a host that was killed. */
const TEMPORARY_LIFETIME_MS = 60 * 60 * 1000
const FOLDER_LIMIT_BYTES = 256 * 1024 * 1024

/** Nothing else in the folder is ours to delete. */
const ENTRY_FILE = /^[0-9a-f]{64}\.bin$/u
const TEMPORARY_FILE = /^[0-9a-f]{64}(?:\.bin)?\.[0-9a-f-]{36}\.tmp$/u

/** Deletes the bundles that are too old, and then the oldest ones until the rest is small enough. */
export async function pruneBundleFolder(folder: string, now: number): Promise<void> {
  const kept: { path: string; size: number; mtimeMs: number }[] = []
  for (const name of await readdir(folder)) {
    const temporary = TEMPORARY_FILE.test(name)
    if (!temporary && !ENTRY_FILE.test(name)) continue
    const path = join(folder, name)
    // Another owner's report may have been completed meanwhile, and its file with it.
    const file = await stat(path).catch(() => undefined)
    if (!file) continue
    const { size, mtimeMs } = file
    if (now - mtimeMs > (temporary ? TEMPORARY_LIFETIME_MS : BUNDLE_LIFETIME_MS)) {
      await rm(path, { force: true })
    } else {
      kept.push({ path, size, mtimeMs })
    }
  }
  let total = kept.reduce((sum, { size }) => sum + size, 0)
  for (const { path, size } of kept.toSorted((a, b) => a.mtimeMs - b.mtimeMs)) {
    if (total <= FOLDER_LIMIT_BYTES) break
    await rm(path, { force: true })
    total -= size
  }
}
