import { ConsoleApi } from '../../../api/index.ts'
import { mayHaveHappened } from '../../../api/write-outcome.ts'
import { readVideos, type EnterpriseVideo } from '../../../contracts/media/video.ts'
import { asObject, listFromReply, readId } from '../../../contracts/readers.ts'
import { cutText } from '../../../domain/text/cut-text.ts'
import { withoutExtension } from '../../../domain/videos.ts'
import { useConfirm } from '../../../ui/dialogs/ConfirmDialog.tsx'
import { type Touched, useAction } from '../../../ui/hooks/use-action.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { loadAlbumView } from '../../../features/album/album-view.ts'
import { readCapacity, readPurge } from '../storage/capacity.ts'
import {
  useVideoUpload,
  type StagedVideo,
} from '../../../features/videos/upload/use-video-upload.ts'

const POSTER_OPEN = '（自动生成的首帧封面可能已存入相册，可在编辑中选为封面）'
const POSTER_SKIPPED = '（自动生成的首帧封面保存到相册失败，已跳过封面上传，可在编辑中手动补充）'

/** The library's videos, and all that is done to them outside a dialog. */
export function useVideoLibrary() {
  const videos = useResource('videos', () => ConsoleApi.videos().then(readVideos))
  const capacity = useResource('video-capacity', () =>
    ConsoleApi.videoCapacity().then(readCapacity),
  )
  const album = useResource('video-covers', loadAlbumView)
  /** All that a write changes. Without figures and covers the library can still be used. */
  const contents: Touched = {
    reload() {
      videos.reload()
      capacity.reload()
      album.reload()
    },
    locked: videos.locked,
    error: videos.error,
  }
  const { reload } = contents
  const action = useAction([contents])
  const { confirm, dialog } = useConfirm()

  /** The videos as they stand now, which the list then shows too. */
  const read = async () => {
    const all = readVideos(await ConsoleApi.videos())
    videos.replace(all)
    return all
  }
  const upload = useVideoUpload({
    titleOf: (filename) => cutText(withoutExtension(filename), 200) || filename,
    refusedText: '视频文件格式或大小不符合要求',
    cancelledText: '已取消本次视频上传',
    known: videos.data,
    read,
  })

  const send = (staged: StagedVideo) =>
    action.run(
      '视频上传失败，请重试',
      async (step, leaving) => {
        const { posterImageId, note } = await step(() => storePoster(staged))
        await upload.send(step, leaving, staged, { posterImageId })
        reload()
        return `视频上传成功并已存入企业视频库${note}`
      },
      'upload',
    )

  const remove = ({ id, title }: EnterpriseVideo) =>
    action.run('删除视频失败', async (step) => {
      const message = `确定删除“${title}”？若该视频仍在官网展示或已发布官网快照中使用，请先从官网移除后再删除。`
      const question = { title: '删除企业视频', message, confirmLabel: '确认删除', danger: true }
      if (!(await step(() => confirm(question)))) return undefined
      await step(() => ConsoleApi.deleteVideo(id))
      reload()
      return '视频已移入回收站，可在顶部点击清理回收空间'
    })

  const purge = () =>
    action.run('清理失败，请重试', async (step) => {
      const { count, ids } = readPurge(
        await step(() => ConsoleApi.videoRecyclePurge({ dryRun: true })),
      )
      if (count === 0) {
        reload()
        throw new Error('没有可物理回收的已删除视频')
      }
      const message = `将永久清理 ${count} 个已软删除且未被官网引用的视频文件。操作不可撤销，确定继续？`
      const question = { title: '物理清理视频存储空间', message, confirmLabel: '确认清理' }
      if (!(await step(() => confirm({ ...question, danger: true })))) return undefined
      const { purged, skipped } = readPurge(
        await step(() => ConsoleApi.videoRecyclePurge({ confirm: true, ids })),
      )
      reload()
      return `已清理 ${purged} 个视频文件${skipped > 0 ? `，保留引用中 ${skipped} 个` : ''}`
    })

  return {
    videos,
    capacity,
    album,
    action,
    upload,
    question: dialog,
    contents,
    read,
    send,
    remove,
    purge,
    stage: (file: File) =>
      action.look('视频文件格式或大小不符合要求', (step) => upload.stage(step, file), 'probe'),
  }
}

/** A video is worth more than its cover, so it goes on without one. */
async function storePoster({ probe: { posterFile }, posterRequestId }: StagedVideo) {
  if (!posterFile) return { posterImageId: null, note: '' }
  try {
    const reply = await ConsoleApi.uploadAlbum([posterFile], undefined, posterRequestId)
    return { posterImageId: readId(asObject(listFromReply(reply)[0]).id) || null, note: '' }
  } catch (error) {
    return { posterImageId: null, note: mayHaveHappened(error) ? POSTER_OPEN : POSTER_SKIPPED }
  }
}
