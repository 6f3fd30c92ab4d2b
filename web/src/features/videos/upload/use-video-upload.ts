import { useRef, useState } from 'react'
import type { UploadProgress } from '#bridge/video-upload-channel.ts'
import { ConsoleApi } from '../../../api/index.ts'
import { uploadVideoFile } from '../../../api/video-upload.ts'
import { readVideo, type EnterpriseVideo } from '../../../contracts/media/video.ts'
import { asObject, ensure, readId } from '../../../contracts/readers.ts'
import { newRequestId } from '../../../domain/request-id.ts'
import { VIDEO_MAX_BYTES } from '../../../domain/videos.ts'
import { currentOwner, isCurrentOwner } from '../../../session/owner.ts'
import type { Step } from '../../../session/session-scope.ts'
import { useCreation } from '../../../ui/hooks/use-creation.ts'
import { VideoFileProbe, type VideoProbeResult } from './video-probe.ts'

/** A picked file, while the user gives it a title. */
export interface StagedVideo {
  file: File
  probe: VideoProbeResult
  title: string
  description: string
  /** Its poster is stored once, however often it is sent. */
  posterRequestId: string
}

/** An image that is in the album already, or one that the service is to store. */
type Poster = { posterImageId: string | null } | { posterDataUrl: string | undefined }

interface VideoUploadOptions {
  titleOf: (filename: string) => string
  refusedText: string
  cancelledText: string
  /** The library's videos as the page shows them. */
  known: readonly EnterpriseVideo[] | undefined
  /** Reads them again. */
  read: () => Promise<readonly EnterpriseVideo[]>
}

export type VideoUpload = ReturnType<typeof useVideoUpload>

/** A local file's way into the library. `stage` and `send` run inside the page's action. */
export function useVideoUpload({
  titleOf,
  refusedText,
  cancelledText,
  known,
  read,
}: VideoUploadOptions) {
  const [staged, setStaged] = useState<StagedVideo>()
  const [progress, setProgress] = useState<UploadProgress>()
  const cancellation = useRef<AbortController>(undefined)
  const create = useCreation()

  const stage = async (step: Step, file: File) => {
    const probe = await step(() => VideoFileProbe(file))
    ensure(probe.mime !== null && file.size <= VIDEO_MAX_BYTES, probe.warning || refusedText)
    const texts = { title: titleOf(file.name), description: '' }
    setStaged({ file, probe, ...texts, posterRequestId: newRequestId() })
  }

  /** Prepares and transfers. Until this has ended, the user or the page's end can call it off. */
  const transfer = async (step: Step, leaving: AbortSignal, file: File, request: object) => {
    cancellation.current = new AbortController()
    const signal = AbortSignal.any([leaving, cancellation.current.signal])
    const owner = currentOwner()
    let uploadId = ''
    try {
      const prepared = await step(() =>
        ConsoleApi.prepareVideoUpload(request, newRequestId(), signal),
      )
      uploadId = readId(asObject(prepared).uploadId)
      const onProgress = (loaded: number, total: number) => setProgress({ loaded, total })
      onProgress(0, file.size)
      await step(() => uploadVideoFile(prepared, file, { signal, onProgress }))
      return uploadId
    } catch (error) {
      if (!signal.aborted) throw error
      // Whoever has signed in since has no right to this upload.
      if (uploadId && isCurrentOwner(owner)) ConsoleApi.abortVideoUpload(uploadId).catch(() => {})
      throw leaving.aborted ? error : new Error(cancelledText)
    } finally {
      setProgress(undefined)
    }
  }

  const store = async (step: Step, leaving: AbortSignal, video: StagedVideo, poster: Poster) => {
    const { file, probe } = video
    const { mime, durationSec, width, height } = probe
    const title = video.title.trim()
    const details = { description: video.description.trim(), durationSec, width, height }
    const uploadId = await transfer(step, leaving, file, {
      filename: file.name,
      mime,
      bytes: file.size,
      title: title || file.name,
      ...details,
      ...('posterImageId' in poster && poster),
    })
    const result = { title: title || undefined, ...details, ...poster }
    return readVideo(await step(() => ConsoleApi.completeVideoUpload(uploadId, result)))
  }

  const send = async (step: Step, leaving: AbortSignal, video: StagedVideo, poster: Poster) => {
    const { file } = video
    const isThisOne = ({ id, filename, bytes }: EnterpriseVideo) =>
      filename === file.name && bytes === file.size && known?.every((one) => one.id !== id)
    const creation = {
      send: async () => ({ file, stored: await store(step, leaving, video, poster) }),
      async find() {
        const stored = (await read()).find(isThisOne)
        return stored && { file, stored }
      },
    }
    let made = await create(step, creation)
    // Another file's upload, whose answer was lost, may turn out to be there first.
    while (made.file !== file) made = await create(step, creation)
    setStaged(undefined)
    return made.stored
  }

  return {
    staged,
    progress,
    stage,
    send,
    /** Changes what the user typed, or drops the file. */
    change: setStaged,
    cancel: () => cancellation.current?.abort(),
  }
}
