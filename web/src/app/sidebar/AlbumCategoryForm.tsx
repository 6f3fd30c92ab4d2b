import { useState } from 'react'
import { ConsoleApi } from '../../api/index.ts'
import { loadAlbumCategories, type AlbumCategory } from '../../features/album/album-categories.ts'
import type { Step } from '../../session/session-scope.ts'
import { Button } from '../../ui/controls/Button.tsx'
import { InlineForm } from '../../ui/controls/InlineForm.tsx'
import { focusOnMount } from '../../ui/focus/focus-on-mount.ts'
import { useCreation } from '../../ui/hooks/use-creation.ts'

export interface AlbumCategoryFormProps {
  known: readonly AlbumCategory[]
  busy: boolean
  locked: boolean
  onSubmit: (create: (step: Step) => Promise<void>) => void
  onClose: () => void
}

export function AlbumCategoryForm({
  known,
  busy,
  locked,
  onSubmit,
  onClose,
}: AlbumCategoryFormProps) {
  const create = useCreation()
  const [typed, setTyped] = useState('')
  const name = typed.trim()

  const creation = {
    async send() {
      await ConsoleApi.createAlbumCategory(name)
      return name
    },
    async find() {
      const isNew = ({ id }: AlbumCategory) => known.every((category) => category.id !== id)
      return (await loadAlbumCategories()).find((one) => one.name === name && isNew(one))?.name
    },
  }
  const submit = async (step: Step) => {
    // An earlier one, of another name, may turn out to be there first.
    while ((await create(step, creation)) !== name);
  }

  return (
    <InlineForm
      className="flex flex-wrap gap-1.5 py-1"
      onCancel={onClose}
      onSubmit={() => {
        if (name && !locked) onSubmit(submit)
      }}
    >
      <input
        ref={focusOnMount}
        className="vyr-control is-s"
        aria-label="分类名称"
        placeholder="分类名称"
        disabled={busy}
        value={typed}
        onChange={(event) => setTyped(event.target.value)}
      />
      <Button type="submit" kind="primary" small busy={busy} disabled={locked}>
        确定
      </Button>
      <Button kind="quiet" small onClick={onClose}>
        取消
      </Button>
    </InlineForm>
  )
}
