import { asCount, lenient } from '../../../contracts/lenient.ts'
import { nameList } from '../../../contracts/readers.ts'

/** The quota of the album or of the video library. Deleted files wait until they are purged. */
export const readCapacity = lenient({
  maxBytes: asCount,
  usedBytes: asCount,
  maxFiles: asCount,
  usedFiles: asCount,
  liveImages: asCount,
  liveVideos: asCount,
  softDeletedCount: asCount,
  reclaimableCount: asCount,
  reclaimableBytesEstimate: asCount,
  retainedSoftDeletedCount: asCount,
})

export type Capacity = ReturnType<typeof readCapacity>

const lengthOf = (list: unknown) => (Array.isArray(list) ? list.length : 0)

/** The answer to a purge or to its dry run. Of files and skipped entries only the number is kept. */
export const readPurge = lenient({
  count: asCount,
  ids: nameList,
  purged: asCount,
  paths: lengthOf,
  skipped: lengthOf,
})
