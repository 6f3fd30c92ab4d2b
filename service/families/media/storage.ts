import { isList, isName, Refusal } from '../../http.ts'

/** What the album and the video library share: a quota, and a bin in which deleted files wait. */

interface StoredFile {
  id: string
  /** Its path below /uploads. */
  url: string
  bytes: number
}

export interface Storage<File extends StoredFile> {
  maxBytes: number
  maxFiles: number
  live: File[]
  deleted: File[]
  /** Something still shows the deleted file, so it has to stay. */
  isReferenced: (file: File) => boolean
}

export function capacityOf<File extends StoredFile>(storage: Storage<File>) {
  const { maxBytes, maxFiles, live, deleted } = storage
  const reclaimable = reclaimableOf(storage)
  return {
    maxBytes,
    usedBytes: totalBytes(live),
    maxFiles,
    usedFiles: live.length,
    softDeletedCount: deleted.length,
    reclaimableCount: reclaimable.length,
    reclaimableBytesEstimate: totalBytes(reclaimable),
    retainedSoftDeletedCount: deleted.length - reclaimable.length,
  }
}

export function assertRoom<File extends StoredFile>(storage: Storage<File>, sizes: number[]): void {
  const { maxBytes, maxFiles, live } = storage
  const bytes = sizes.reduce((sum, size) => sum + size, totalBytes(live))
  if (bytes > maxBytes || live.length + sizes.length > maxFiles) {
    throw new Refusal(413, '存储配额不足，请先删除不再需要的文件', 'STORAGE_QUOTA_EXCEEDED')
  }
}

/** Answers a dry run, or removes those of its files that nothing has come to use since. */
export function purgeBin<File extends StoredFile>(
  storage: Storage<File>,
  { dryRun, confirm, ids }: Record<string, unknown>,
  remove: (file: File) => void,
) {
  const reclaimable = reclaimableOf(storage)
  if (dryRun === true) {
    return {
      count: reclaimable.length,
      ids: reclaimable.map(({ id }) => id),
      paths: reclaimable.map(({ url }) => url),
    }
  }
  if (confirm !== true || !isList(ids, isName, 1, 10_000)) throw new Refusal(400, '请先预览再回收')
  const purged = reclaimable.filter(({ id }) => ids.includes(id))
  for (const file of purged) remove(file)
  return {
    purged: purged.length,
    paths: purged.map(({ url }) => url),
    skipped: ids.filter((id) => !purged.some((file) => file.id === id)),
  }
}

function reclaimableOf<File extends StoredFile>({ deleted, isReferenced }: Storage<File>): File[] {
  return deleted.filter((file) => !isReferenced(file))
}

function totalBytes(files: StoredFile[]): number {
  return files.reduce((sum, { bytes }) => sum + bytes, 0)
}
