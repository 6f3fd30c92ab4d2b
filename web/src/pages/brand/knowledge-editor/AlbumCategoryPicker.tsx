import { useId } from 'react'
import type { AlbumCategoryOption } from '../../../contracts/media/album-category.ts'
import { CheckBox } from '../../../ui/controls/CheckBox.tsx'
import { closeWhenLeft } from '../../../ui/focus/close-when-left.ts'
import { Icon } from '../../../ui/Icon.tsx'
import { toggleGroupSelection } from '../../../ui/lists/group-selection.ts'
import { ToggleAll } from '../../../ui/lists/PickList.tsx'

interface AlbumCategoryPickerProps {
  options: readonly AlbumCategoryOption[]
  /** Ids that aren't offered stay, unseen. */
  selected: readonly string[]
  onChange: (ids: string[]) => void
}

export function AlbumCategoryPicker({ options, selected, onChange }: AlbumCategoryPickerProps) {
  const listId = useId()
  const names = options.filter(({ id }) => selected.includes(id)).map(({ name }) => name)
  return (
    <fieldset className="col-span-full grid min-w-0 grid-cols-1 gap-1.5" aria-label="关联相册分类">
      <span className="soft dense">关联相册分类</span>
      {options.length === 0 ? (
        <p className="muted">暂无相册分类，请先在企业相册中新建分类。</p>
      ) : (
        <div role="presentation" onBlur={closeWhenLeft}>
          <button
            type="button"
            className="vyr-control flex w-full items-center justify-between gap-2"
            popoverTarget={listId}
          >
            <span className="truncate">
              {names.join('、') || '请选择相册分类（支持单选或多选）'}
            </span>
            <Icon name="chevron-down" />
          </button>
          <div id={listId} className="vyr-menu max-h-64 overflow-y-auto" popover="auto">
            <ToggleAll
              group={options.map(({ id }) => id)}
              selected={selected}
              onChange={onChange}
            />
            {options.map(({ id, name, count }) => (
              <CheckBox
                key={id}
                className="flex px-2.5 py-1"
                checked={selected.includes(id)}
                onChange={() => onChange(toggleGroupSelection(selected, [id]))}
              >
                {name}（{count}）
              </CheckBox>
            ))}
          </div>
        </div>
      )}
      <p className="cap muted">AI 官网产品选择本知识库后，会优先使用这些分类中的相册图片。</p>
    </fieldset>
  )
}
