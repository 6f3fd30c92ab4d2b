import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import type { EnterpriseVideo } from '../../../contracts/media/video.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Field, Input, TextArea } from '../../../ui/controls/Field.tsx'
import { type Touched, useAction } from '../../../ui/hooks/use-action.ts'
import type { Resource } from '../../../ui/hooks/use-resource.ts'
import { useRecordSave } from '../../../ui/hooks/use-record-save.ts'
import { Note } from '../../../ui/status/Note.tsx'
import type { AlbumView } from '../../../features/album/album-view.ts'
import { AlbumPicker } from '../../../features/album/AlbumPicker.tsx'
import { WriteDialog } from '../../../ui/dialogs/WriteDialog.tsx'
import { coverAddress } from '../../../features/videos/cover-address.ts'
import { Poster } from '../../../features/videos/Poster.tsx'

interface VideoEditDialogProps {
  video: EnterpriseVideo
  album: Resource<AlbumView>
  contents: Touched
  read: () => Promise<EnterpriseVideo[]>
  onSaved: () => void
  onClose: () => void
}

const PICKER_TEXTS = {
  search: '搜索相册图片名称',
  searchLabel: '搜索视频封面图片',
  pager: '封面图片分页',
}

export function VideoEditDialog({
  video,
  album,
  contents,
  read,
  onSaved,
  onClose,
}: VideoEditDialogProps) {
  const [title, setTitle] = useState(video.title)
  const [description, setDescription] = useState(video.description)
  const [posterImageId, setPosterImageId] = useState(video.posterImageId)
  const [picking, setPicking] = useState(false)
  const action = useAction([contents])
  const { save, newer } = useRecordSave({
    record: video,
    read: async () => (await read()).find(({ id }) => id === video.id),
    version: ({ updatedAt }) => updatedAt,
  })

  const submit = () =>
    action.run('保存失败，请重试', async (step) => {
      const typed = { title: title.trim(), description: description.trim(), posterImageId }
      await save(step, {
        send: ({ updatedAt: expectedUpdatedAt }) =>
          ConsoleApi.updateVideo(video.id, { ...typed, expectedUpdatedAt }),
        holds: (stored) =>
          stored.title === typed.title &&
          stored.description === typed.description &&
          stored.posterImageId === posterImageId,
      })
      onSaved()
    })

  return (
    <WriteDialog
      title={`编辑视频信息：${video.title}`}
      width={640}
      closeLabel="关闭视频弹窗"
      action={action}
      submit={{ text: '保存修改', busyText: '保存中…', run: submit }}
      onClose={onClose}
    >
      <Field label="视频标题">
        <Input
          required
          data-autofocus
          maxLength={200}
          value={title}
          onChange={(event) => setTitle(event.target.value)}
        />
      </Field>
      <Field label="视频简介">
        <TextArea
          rows={4}
          maxLength={2000}
          value={description}
          onChange={(event) => setDescription(event.target.value)}
        />
      </Field>
      <section className="grid grid-cols-[160px_minmax(0,1fr)] items-center gap-4">
        <Poster
          src={coverAddress(video, posterImageId, album.data)}
          alt="当前封面"
          missing="当前未设置封面图"
        />
        <div className="grid gap-2">
          <h3 className="dense soft">视频封面图（来自企业相册）</h3>
          <div className="vyr-actions">
            <Button small aria-expanded={picking} onClick={() => setPicking(!picking)}>
              {picking ? '收起相册选图' : '从相册选图'}
            </Button>
            {posterImageId !== null && (
              <Button small kind="quiet" onClick={() => setPosterImageId(null)}>
                移除封面
              </Button>
            )}
          </div>
        </div>
      </section>
      {picking && (
        <AlbumPicker
          album={album}
          selectedId={posterImageId}
          texts={PICKER_TEXTS}
          onPick={({ id }) => setPosterImageId(id)}
        />
      )}
      {newer && (
        <Note tone="warning" className="wrap-anywhere">
          最新内容：{newer.title}
          <p>{newer.description}</p>
        </Note>
      )}
    </WriteDialog>
  )
}
