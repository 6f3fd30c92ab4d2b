import { useState } from 'react'
import { Button } from '../../ui/controls/Button.tsx'
import { InlineForm } from '../../ui/controls/InlineForm.tsx'
import { focusOnMount } from '../../ui/focus/focus-on-mount.ts'

export interface AlbumCategoryFormProps {
  busy: boolean
  onSubmit: (name: string) => Promise<void>
  onClose: () => void
}

export function AlbumCategoryForm({ busy, onSubmit, onClose }: AlbumCategoryFormProps) {
  const [name, setName] = useState('')
  return (
    <InlineForm
      className="flex flex-wrap gap-1.5 py-1"
      onCancel={onClose}
      onSubmit={() => {
        if (name.trim()) void onSubmit(name.trim())
      }}
    >
      <input
        ref={focusOnMount}
        className="vyr-control is-s"
        aria-label="分类名称"
        placeholder="分类名称"
        value={name}
        onChange={(event) => setName(event.target.value)}
      />
      <Button type="submit" kind="primary" small busy={busy}>
        确定
      </Button>
      <Button kind="quiet" small onClick={onClose}>
        取消
      </Button>
    </InlineForm>
  )
}
