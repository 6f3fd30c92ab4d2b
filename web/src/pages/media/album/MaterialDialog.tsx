import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import { emptyMaterialInfo, type MaterialFacts } from '../../../contracts/media/material-info.ts'
import { beijingDay } from '../../../domain/time/beijing-time.ts'
import { MATERIAL_KIND_LABELS, MATERIAL_KINDS } from '../../../domain/brand-data.ts'
import { Field, Input, Select, TextArea } from '../../../ui/controls/Field.tsx'
import { useAction } from '../../../ui/hooks/use-action.ts'
import { useRecordSave } from '../../../ui/hooks/use-record-save.ts'
import { Note } from '../../../ui/status/Note.tsx'
import { WriteDialog } from '../../../ui/dialogs/WriteDialog.tsx'
import { materialLine, type AlbumImage } from './album-image.ts'
import type { Album } from './use-album.ts'

const DESCRIPTION_MAX = 2000

interface MaterialDialogProps {
  album: Album
  /** As the user saw them: the service refuses the save if one has changed since. */
  images: readonly AlbumImage[]
  onSaved: () => void
  onClose: () => void
}

/** Saving is the user's word that the facts are true; platforms are told them as such. */
export function MaterialDialog({ album, images, onSaved, onClose }: MaterialDialogProps) {
  const single = images.length === 1 ? images[0] : undefined
  const [facts, setFacts] = useState<MaterialFacts>(single?.material ?? emptyMaterialInfo)
  const [description, setDescription] = useState(single?.description ?? '')
  const action = useAction([album.contents])
  const { kind, capturedOn, location } = facts
  const { save, newer } = useRecordSave({
    record: images,
    read: () => album.read(images.map(({ id }) => id)),
    version: versionOf,
  })

  const submit = () =>
    action.run('素材信息保存失败', async (step) => {
      await save(step, {
        send: (base) =>
          ConsoleApi.albumMaterial({
            items: base.map(({ id, updatedAt }) => ({ id, expectedUpdatedAt: updatedAt })),
            material: { kind, capturedOn, location },
            ...(single && description !== base[0]?.description && { description }),
          }),
        holds: (stored) =>
          stored.every(
            (image) =>
              materialText(image.material) === materialText(facts) &&
              (!single || image.description === description),
          ),
      })
      onSaved()
    })

  const changeKind = (value: string) => {
    const next = MATERIAL_KINDS.find((one) => one === value) ?? 'unknown'
    setFacts({ ...(next === 'photo' ? facts : emptyMaterialInfo()), kind: next })
  }

  return (
    <WriteDialog
      title={single ? `素材信息：${single.name}` : '批量设置素材信息'}
      width={560}
      closeLabel="关闭相册弹窗"
      action={action}
      submit={{ text: '确认并保存', busyText: '保存中…', run: submit }}
      onClose={onClose}
    >
      {single ? (
        <Field
          id="album-material-description"
          label="图片描述"
          hint={`手动编辑不消耗算力，留空可清除描述。${description.length}/${DESCRIPTION_MAX}`}
        >
          <TextArea
            data-autofocus
            rows={6}
            maxLength={DESCRIPTION_MAX}
            value={description}
            onChange={(event) => setDescription(event.target.value)}
          />
        </Field>
      ) : (
        <p className="soft">{`将替换所选 ${images.length} 张图片的素材类型、拍摄日期和地点，图片描述保持不变。请只选择具有相同信息的图片。`}</p>
      )}
      <Field id="album-material-kind" label="素材类型" hint={kindHint(kind)}>
        <Select value={kind} onChange={(event) => changeKind(event.target.value)}>
          {MATERIAL_KINDS.map((one) => (
            <option key={one} value={one}>
              {MATERIAL_KIND_LABELS[one]}
            </option>
          ))}
        </Select>
      </Field>
      {kind === 'photo' && <PhotoFields facts={facts} onChange={setFacts} />}
      {newer && (
        <Note tone="warning">
          {single ? '最新内容：' : '已在别处修改的图片：'}
          {images.map((opened) => {
            const current = newer.find(({ id }) => id === opened.id)
            if (current?.updatedAt === opened.updatedAt) return null
            const texts = current
              ? [
                  !single && opened.name,
                  materialLine(current.material),
                  single && current.description,
                ]
              : [opened.name, '已删除']
            return (
              <p key={opened.id} className="wrap-anywhere">
                {texts.filter(Boolean).join(' · ')}
              </p>
            )
          })}
        </Note>
      )}
      <Note>
        保存表示你已核实所填信息。关键词和 AI
        图片描述不会自动改写这些事实，已创建的发布任务不随相册修改。
      </Note>
    </WriteDialog>
  )
}

function versionOf(images: readonly AlbumImage[]): string {
  return JSON.stringify(images.map(({ id, updatedAt }) => [id, updatedAt]))
}

/** To compare what was typed with what is stored. */
function materialText({ kind, capturedOn, location }: MaterialFacts): string {
  return JSON.stringify([kind, capturedOn, location.name.trim(), location.address.trim()])
}

function kindHint(kind: MaterialFacts['kind']): string {
  if (kind === 'photo') return ''
  return kind === 'unknown'
    ? '请按图片实际内容选择类型，暂不清楚可保留未标注。'
    : '这类素材不填写拍摄日期和地点；切换类型并保存会清空原有拍摄信息。'
}

interface PhotoFieldsProps {
  facts: MaterialFacts
  onChange: (facts: MaterialFacts) => void
}

function PhotoFields({ facts, onChange }: PhotoFieldsProps) {
  const { capturedOn, location } = facts
  const changePlace = (place: Partial<typeof location>) =>
    onChange({ ...facts, location: { ...location, ...place } })
  return (
    <div className="grid grid-cols-[160px_minmax(0,1fr)] gap-x-3 gap-y-4">
      <Field id="album-material-date" label="真实拍摄日期">
        <Input
          type="date"
          max={beijingDay()}
          value={capturedOn}
          onChange={(event) => onChange({ ...facts, capturedOn: event.target.value })}
        />
      </Field>
      <Field id="album-material-place" label="地点名称">
        <Input
          maxLength={200}
          placeholder="例如：实际拍摄的景点、门店或办公地点"
          value={location.name}
          onChange={(event) => changePlace({ name: event.target.value })}
        />
      </Field>
      <Field
        id="album-material-address"
        className="col-span-2"
        label="地点地址"
        hint="不知道的信息可以暂时留空，发布到需要这些信息的平台前再补全。上传时间不是拍摄日期。"
      >
        <Input
          maxLength={500}
          placeholder="省市区和详细地址，用于区分同名地点"
          value={location.address}
          onChange={(event) => changePlace({ address: event.target.value })}
        />
      </Field>
    </div>
  )
}
