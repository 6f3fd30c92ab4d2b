import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { VIDEO_BYTES_LIMIT } from '#bridge/video-upload-channel.ts'
import { videoUploadError } from './video-upload-errors.ts'

const CHUNK_BYTES = 256 * 1024

/** A video piece by piece: exactly the announced number of bytes, or a failure before the last. */
export type VideoSource = AsyncIterable<Uint8Array> | Iterable<Uint8Array>

export async function findVideoSource(
  { localPath, bytes }: { localPath?: unknown; bytes?: unknown },
  expectedBytes: number,
): Promise<VideoSource> {
  if (typeof localPath === 'string' && localPath !== '') {
    const file = await stat(localPath).catch(() => undefined)
    if (!file) throw videoUploadError('fileGone')
    if (!file.isFile() || file.size !== expectedBytes) throw videoUploadError('fileChanged')
    return readExactly(localPath, expectedBytes)
  }
  const fits = bytes instanceof Uint8Array && bytes.length === expectedBytes
  if (!fits || expectedBytes > VIDEO_BYTES_LIMIT) throw videoUploadError('noSource')
  return [bytes]
}

/**
 * A file may still be growing, as a recording does. The target keeps a body that has its announced
 * length, so the last piece is held back until the file is known to end there.
 */
async function* readExactly(path: string, expectedBytes: number): AsyncGenerator<Uint8Array> {
  let read = 0
  let last: Uint8Array | undefined
  try {
    // `end` counts inclusively: one byte more than is expected.
    const file = createReadStream(path, { highWaterMark: CHUNK_BYTES, end: expectedBytes })
    for await (const chunk of file as AsyncIterable<Buffer>) {
      read += chunk.length
      if (read < expectedBytes) yield chunk
      else last = chunk
    }
  } catch {
    throw videoUploadError('readBroke')
  }
  if (!last || read !== expectedBytes) throw videoUploadError('fileChanged')
  yield last
}
