import { lazy, Suspense } from 'react'
import type { ManualArticle } from '../../../contracts/content/article.ts'
import { Field, Input } from '../../../ui/controls/Field.tsx'
import { focusOnMount } from '../../../ui/focus/focus-on-mount.ts'

// The editor is large, and most visits only read.
const ArticleBodyEditor = lazy(async () => {
  const loaded = await import('../../../features/article-editor/ArticleBodyEditor.tsx')
  return { default: loaded.ArticleBodyEditor }
})

interface ArticleFieldsProps {
  titleLabel: string
  value: ManualArticle
  disabled: boolean
  /** The fields were opened to be typed in. */
  takesFocus?: boolean
  onChange: (change: Partial<ManualArticle>) => void
}

export function ArticleFields({
  titleLabel,
  value,
  disabled,
  takesFocus,
  onChange,
}: ArticleFieldsProps) {
  return (
    <>
      <Field label={titleLabel}>
        <Input
          ref={takesFocus ? focusOnMount : undefined}
          maxLength={200}
          disabled={disabled}
          value={value.title}
          onChange={(event) => onChange({ title: event.target.value })}
        />
      </Field>
      <Suspense fallback={<p className="muted">加载编辑器…</p>}>
        <ArticleBodyEditor
          value={value.content}
          disabled={disabled}
          onChange={(content) => {
            if (!disabled && content !== value.content) onChange({ content })
          }}
        />
      </Suspense>
    </>
  )
}
