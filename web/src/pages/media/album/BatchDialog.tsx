import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import { Field, Input, Select } from '../../../ui/controls/Field.tsx'
import { useAction } from '../../../ui/hooks/use-action.ts'
import { WriteDialog } from '../../../ui/dialogs/WriteDialog.tsx'
import type { Album } from './use-album.ts'

export interface SelectionDialogProps {
  album: Album
  onDone: () => void
  onClose: () => void
}

/** Gives the selected images other tags, or another category. */
export function BatchDialog({ album, onDone, onClose }: SelectionDialogProps) {
  const { categories, selection: ids } = album
  const [operation, setOperation] = useState('tags')
  const [tags, setTags] = useState('')
  const [categoryId, setCategoryId] = useState('')
  const action = useAction([album.contents])
  const moves = operation === 'category'

  const save = () =>
    action.run('保存失败，请重试', async (step) => {
      if (moves) await step(() => ConsoleApi.albumBatchCategory(ids, categoryId))
      else await step(() => ConsoleApi.albumBatchTags(ids, splitTags(tags)))
      onDone()
    })

  return (
    <WriteDialog
      title="批量设置分类/标签"
      closeLabel="关闭相册弹窗"
      action={action}
      submit={{
        text: '保存',
        busyText: '处理中...',
        run: save,
        button: { disabled: action.locked || (moves && !categoryId) },
      }}
      onClose={onClose}
    >
      <p className="soft">{`已选择 ${ids.length} 张图片`}</p>
      <Field id="album-operation" label="操作">
        <Select
          data-autofocus
          value={operation}
          onChange={(event) => setOperation(event.target.value)}
        >
          <option value="tags">设置标签</option>
          <option value="category">移动分类</option>
        </Select>
      </Field>
      {moves ? (
        <Field id="album-move" label="目标分类">
          <Select
            required
            value={categoryId}
            onChange={(event) => setCategoryId(event.target.value)}
          >
            <option value="">请选择分类</option>
            {categories.data?.map(({ id, name }) => (
              <option key={id} value={id}>
                {name}
              </option>
            ))}
          </Select>
        </Field>
      ) : (
        <Field
          id="album-tags"
          label="标签（用逗号分隔，留空清除标签）"
          hint="将替换所选图片的全部标签。"
        >
          <Input value={tags} onChange={(event) => setTags(event.target.value)} />
        </Field>
      )}
    </WriteDialog>
  )
}

function splitTags(text: string): string[] {
  return text
    .split(/[,，\n]/u)
    .map((tag) => tag.trim())
    .filter(Boolean)
}
