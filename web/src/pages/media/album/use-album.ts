import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import { useAlbumCategories } from '../../../features/album/album-categories.ts'
import { useConfirm } from '../../../ui/dialogs/ConfirmDialog.tsx'
import { type Touched, useAction } from '../../../ui/hooks/use-action.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { stillListed } from '../../../ui/lists/group-selection.ts'
import { readCapacity, readPurge } from '../storage/capacity.ts'
import { readAlbumImages, type AlbumImage } from './album-image.ts'
import { useAlbumDescriptionJob } from './descriptions/use-description-job.ts'
import { newUploadBatch, type UploadBatch } from './upload-batch.ts'

export type Album = ReturnType<typeof useAlbum>

/** The album's images, and all that is done to them outside a dialog. */
export function useAlbum() {
  const images = useResource('album', () => ConsoleApi.albumList().then(readAlbumImages))
  const capacity = useResource('album-capacity', () =>
    ConsoleApi.albumCapacity().then(readCapacity),
  )
  const categories = useAlbumCategories()
  const { confirm, dialog } = useConfirm()
  const [picked, select] = useState<string[]>([])
  const [pendingBatch, setPendingBatch] = useState<UploadBatch>()

  const reread = () => {
    images.reload()
    capacity.reload()
  }
  const job = useAlbumDescriptionJob(reread)
  /** All that a write changes. */
  const contents: Touched = {
    reload() {
      reread()
      categories.reload()
    },
    // A running description job has the list read again and again, which locks nothing.
    locked: images.locked && !job.operation,
    error: images.error,
  }
  const action = useAction([contents])
  const reload = () => {
    select([])
    contents.reload()
  }

  const sendBatch = (makeBatch: () => UploadBatch) =>
    action.run(
      '上传失败，请重试',
      async (step) => {
        const batch = makeBatch()
        setPendingBatch(batch)
        await step(() => ConsoleApi.uploadAlbum(batch.files, batch.categoryId, batch.requestId))
        setPendingBatch(undefined)
        reload()
      },
      'upload',
    )

  const remove = ({ id, name }: AlbumImage) =>
    action.run('删除失败，请重试', async (step) => {
      const message = `确定从相册删除“${name}”？已用于文章的图片会保留。`
      const question = { title: '删除图片', message, confirmLabel: '确认删除', danger: true }
      if (!(await step(() => confirm(question)))) return
      await step(() => ConsoleApi.deleteAlbum(id))
      reload()
    })

  const purge = () =>
    action.run('物理回收失败，请重试', async (step) => {
      const found = readPurge(await step(() => ConsoleApi.albumRecyclePurge({ dryRun: true })))
      if (found.count === 0) {
        reload()
        throw new Error('没有可物理回收的软删除文件')
      }
      const message = `将物理删除 ${found.count} 张已软删除且无引用的图片文件（约 ${found.paths} 个磁盘文件）。数据库软删除记录保留。确定继续？`
      const question = { title: '物理回收软删除文件', message, confirmLabel: '确认回收' }
      if (!(await step(() => confirm({ ...question, danger: true })))) return undefined
      const { purged, paths, skipped } = readPurge(
        await step(() => ConsoleApi.albumRecyclePurge({ confirm: true, ids: found.ids })),
      )
      reload()
      return `已物理回收 ${purged} 张（${paths} 个文件）${skipped > 0 ? `，跳过 ${skipped} 张` : ''}`
    })

  return {
    images,
    capacity,
    categories,
    job,
    contents,
    action,
    question: dialog,
    locked: action.busy || action.locked,
    selection: stillListed(picked, images.data),
    select,
    pendingBatch,
    reload,
    remove,
    purge,
    /** Images as they stand now, which the list then shows too; undefined when all have gone. */
    async read(ids: readonly string[]) {
      const all = readAlbumImages(await ConsoleApi.albumList())
      images.replace(all)
      const found = all.filter(({ id }) => ids.includes(id))
      return found.length > 0 ? found : undefined
    },
    categoryName: (categoryId: string) =>
      categories.data?.find(({ id }) => id === categoryId)?.name,
    upload: (files: File[], categoryId: string) =>
      sendBatch(() => newUploadBatch(files, categoryId, pendingBatch)),
    retryUpload: (batch: UploadBatch) => sendBatch(() => batch),
    dropBatch: () => setPendingBatch(undefined),
  }
}
