import type { AlbumCategoryOption } from '../../../contracts/media/album-category.ts'
import {
  KNOWLEDGE_CATEGORIES,
  KNOWLEDGE_CONTENT_MAX,
  type KnowledgeCategory,
} from '../../../domain/brand-data.ts'
import { Field, Input, Select, TextArea } from '../../../ui/controls/Field.tsx'
import { KnowledgeImageList } from '../knowledge/KnowledgeImageList.tsx'
import { AlbumCategoryPicker } from './AlbumCategoryPicker.tsx'
import type { KnowledgeEditor } from './use-knowledge-editor.ts'

interface KnowledgeFieldsProps {
  editor: KnowledgeEditor
  albums: readonly AlbumCategoryOption[] | undefined
  /** Before an import has brought anything, only the category is asked for. */
  showsAll: boolean
}

export function KnowledgeFields({ editor, albums, showsAll }: KnowledgeFieldsProps) {
  const { draft, change } = editor
  const { append } = draft
  const bound = (key: 'title' | 'content' | 'source') => ({
    value: draft[key],
    onChange: ({ target }: { target: { value: string } }) => change({ [key]: target.value }),
  })
  const titleLabel = (
    <>
      知识标题 <span className="text-danger">*</span>
    </>
  )

  return (
    <>
      {showsAll && !append && (
        <Field label={titleLabel}>
          <Input
            {...bound('title')}
            required
            maxLength={200}
            placeholder="如：产品核心功能、技术优势、客户案例"
          />
        </Field>
      )}
      {!append && (
        <Field label="分类">
          <Select
            value={draft.category}
            onChange={({ target }) => change({ category: target.value as KnowledgeCategory })}
          >
            {KNOWLEDGE_CATEGORIES.map(({ key, label }) => (
              <option key={key} value={key}>
                {label}
              </option>
            ))}
          </Select>
        </Field>
      )}
      {showsAll && (
        <>
          <Field className="col-span-full" label={append ? '补充内容' : '详细内容'}>
            <TextArea
              {...bound('content')}
              rows={8}
              maxLength={KNOWLEDGE_CONTENT_MAX}
              placeholder={
                append
                  ? '输入要追加到已选知识后的补充内容...'
                  : '详细描述产品特性、优势、使用场景等信息，越具体AI生成的内容越精准...'
              }
            />
          </Field>
          <Field className="col-span-full" label="来源">
            <Input
              {...bound('source')}
              maxLength={2048}
              placeholder="如：官网、产品手册、客户访谈"
            />
          </Field>
          <KnowledgeImageList
            images={draft.imageUrls}
            onChange={(imageUrls) => change({ imageUrls })}
          />
          {!append && albums && (
            <AlbumCategoryPicker
              options={albums}
              selected={draft.albumCategoryIds}
              onChange={(albumCategoryIds) => change({ albumCategoryIds })}
            />
          )}
        </>
      )}
    </>
  )
}
