import { ensure } from '../../../contracts/readers.ts'
import { newRequestId } from '../../../domain/request-id.ts'

export const ALBUM_ACCEPT = 'image/png,image/jpeg,image/gif,image/webp'

const ALBUM_UPLOAD_MAX_FILES = 20
/** The service takes 8 MiB, of which the form around the files needs a little. */
const ALBUM_UPLOAD_MAX_BYTES = 8 * 1024 * 1024 - 16 * 1024

/** A retry sends it unchanged, so the service knows a batch that has arrived after all. */
export interface UploadBatch {
  files: readonly File[]
  categoryId: string
  requestId: string
}

/**
 * Throws what the user is to read about a choice that the service would refuse. The same files as in
 * the pending batch are the same request.
 */
export function newUploadBatch(
  files: readonly File[],
  categoryId: string,
  pending: UploadBatch | undefined,
): UploadBatch {
  ensure(files.length <= ALBUM_UPLOAD_MAX_FILES, '每次最多上传 20 张图片')
  ensure(
    files.every(({ name }) => /\.(?:png|jpe?g|gif|webp)$/iu.test(name)),
    '请选择 PNG、JPG、GIF 或 WebP 图片',
  )
  const bytes = files.reduce((sum, { size }) => sum + size, 0)
  ensure(bytes < ALBUM_UPLOAD_MAX_BYTES, '单次上传总大小不能超过 8 MiB，请减少图片后重试')
  const signature = signatureOf({ files, categoryId })
  return pending && signatureOf(pending) === signature
    ? pending
    : { files, categoryId, requestId: newRequestId() }
}

function signatureOf({ files, categoryId }: Omit<UploadBatch, 'requestId'>): string {
  return JSON.stringify([
    categoryId,
    files.map(({ name, size, lastModified }) => [name, size, lastModified]),
  ])
}
