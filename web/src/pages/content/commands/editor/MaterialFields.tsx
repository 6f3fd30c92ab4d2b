import type { ComponentProps } from 'react'
import { mergeKnowledgeAlbumCategories } from '../../../../contracts/brand/brand-knowledge.ts'
import { knowledgeCategoryLabel } from '../../../../domain/brand-data.ts'
import { Button } from '../../../../ui/controls/Button.tsx'
import { PickList, ToggleAll } from '../../../../ui/lists/PickList.tsx'
import { Note } from '../../../../ui/status/Note.tsx'
import type { CommandForm } from '../command-draft.ts'
import type { CommandOptions } from '../use-command-workspace.ts'
import { DropdownField } from './DropdownField.tsx'

interface MaterialFieldsProps {
  form: CommandForm
  options: CommandOptions
  /** Until then, nothing that is missing from `options` counts as deleted. */
  isLoaded: boolean
  onChange: (fields: Partial<CommandForm>) => void
}

/** The knowledge and the pictures that articles draw on. */
export function MaterialFields({ form, options, isLoaded, onChange }: MaterialFieldsProps) {
  const { knowledge, albums } = options
  return (
    <>
      <PickField
        label="6. 选择知识库"
        placeholder="请选择知识库"
        empty="暂无知识，请先在品牌知识库中添加"
        isLoaded={isLoaded}
        options={knowledge.map(({ id, title, category }) => ({
          id,
          label: title,
          detail: knowledgeCategoryLabel(category),
          searched: [title, category, knowledgeCategoryLabel(category)],
        }))}
        selected={form.knowledgeIds}
        onChange={(knowledgeIds) => onChange({ knowledgeIds })}
        texts={{
          search: '搜索知识标题或分类',
          searchLabel: '搜索知识库选项',
          noMatch: '没有匹配的知识条目',
          pager: '知识库分页',
          unit: '条知识',
        }}
      />
      <PickField
        label="7. 选择相册分类"
        placeholder="请选择相册分类"
        empty="暂无相册分类"
        isLoaded={isLoaded}
        options={albums.map(({ id, name, count }) => ({ id, label: name, detail: `(${count})` }))}
        selected={form.albumCategoryIds}
        onChange={(albumCategoryIds) => onChange({ albumCategoryIds })}
        texts={{
          search: '搜索相册分类',
          searchLabel: '搜索相册分类选项',
          noMatch: '没有匹配的相册分类',
          pager: '相册分类分页',
          unit: '个分类',
        }}
      />
      {form.knowledgeIds.length > 0 && (
        <KnowledgeAlbumHint form={form} options={options} onChange={onChange} />
      )}
    </>
  )
}

interface PickFieldProps extends ComponentProps<typeof PickList> {
  label: string
  placeholder: string
  empty: string
  isLoaded: boolean
}

function PickField({ label, placeholder, empty, isLoaded, ...list }: PickFieldProps) {
  const { options, selected, onChange } = list
  const chosen = options.filter(({ id }) => selected.includes(id))
  // What was deleted after it was chosen has no box, and would stay in the command for ever.
  const deleted = isLoaded ? selected.length - chosen.length : 0
  return (
    <DropdownField
      label={selected.length > 0 ? `${label}（已选 ${selected.length}）` : label}
      placeholder={placeholder}
      chosen={chosen.map((option) => option.label).join('、')}
    >
      {deleted > 0 && (
        <Button small className="mb-2" onClick={() => onChange(chosen.map(({ id }) => id))}>
          {`移除 ${deleted} 个失效选择`}
        </Button>
      )}
      {options.length === 0 ? (
        <p className="muted dense">{isLoaded ? empty : '尚未读取'}</p>
      ) : (
        <PickList
          {...list}
          renderTools={() => (
            <>
              <span className="cap muted">{`共 ${options.length} 条`}</span>
              <ToggleAll
                group={options.map(({ id }) => id)}
                selected={selected}
                onChange={onChange}
              />
            </>
          )}
        />
      )}
    </DropdownField>
  )
}

function KnowledgeAlbumHint({
  form,
  options: { knowledge, albums },
  onChange,
}: Omit<MaterialFieldsProps, 'isLoaded'>) {
  const { additions, next, unknown, missingKnowledge, exceedsLimit } =
    mergeKnowledgeAlbumCategories(form.knowledgeIds, knowledge, albums, form.albumCategoryIds)
  const names = albums.filter(({ id }) => additions.includes(id)).map(({ name }) => name)
  return (
    <Note className="col-span-full" tone={missingKnowledge || exceedsLimit ? 'warning' : 'neutral'}>
      <p>{`所选知识关联的相册：${names.join('、') || '没有待添加的相册'}`}</p>
      {unknown.length > 0 && <p>{`有 ${unknown.length} 个关联相册当前不可用，未自动加入。`}</p>}
      {missingKnowledge && <p>有知识尚未加载或已不可用，请先重新核对所选知识。</p>}
      {exceedsLimit && <p>合并后超过20个相册，请先减少选择；不会截断或替换已有选择。</p>}
      {additions.length > 0 && (
        <Button
          small
          className="mt-2"
          disabled={missingKnowledge || exceedsLimit}
          onClick={() => onChange({ albumCategoryIds: next })}
        >
          加入关联相册（保留已有选择）
        </Button>
      )}
    </Note>
  )
}
