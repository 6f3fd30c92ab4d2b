import { useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { ConsoleApi } from '../../api/index.ts'
import { IconButton } from '../../ui/controls/Button.tsx'
import { useConfirm } from '../../ui/dialogs/ConfirmDialog.tsx'
import { Icon } from '../../ui/Icon.tsx'
import { useAlbumCategories, type AlbumCategory } from '../../features/album/album-categories.ts'
import type { Step } from '../../session/session-scope.ts'
import { AlbumCategoryForm } from './AlbumCategoryForm.tsx'
import { useAction } from '../../ui/hooks/use-action.ts'
import { InlineMessage } from '../../ui/status/InlineMessage.tsx'

const ALBUM = '/enterprise-album'

/** The album's categories below its sidebar entry: chosen, created and deleted here. */
export function AlbumCategoryNav() {
  const navigate = useNavigate()
  const { pathname, search } = useLocation()
  const categories = useAlbumCategories()
  const { busy, running, locked, message, run, dismiss } = useAction([categories])
  const { confirm, dialog } = useConfirm()
  const [naming, setNaming] = useState(false)

  const current = pathname === ALBUM ? selectedCategory(search) : undefined

  const create = (send: (step: Step) => Promise<void>) =>
    run(
      '创建分类失败',
      async (step) => {
        await send(step)
        categories.reload()
        setNaming(false)
      },
      'create',
    )

  const remove = async ({ id, name }: AlbumCategory) => {
    const confirmed = await confirm({
      title: '删除相册分类',
      message: `删除分类“${name}”？`,
      confirmLabel: '确认删除',
      danger: true,
    })
    if (!confirmed) return
    await run('删除分类失败', async (step) => {
      await step(() => ConsoleApi.deleteAlbumCategory(id))
      categories.reload()
      // The user may have gone elsewhere meanwhile.
      if (selectedCategory(location.search) === id) void navigate(ALBUM)
    })
  }

  return (
    <div className="vyr-side-sub">
      <button
        type="button"
        aria-current={current === '' ? 'page' : undefined}
        onClick={() => void navigate(ALBUM)}
      >
        <Icon name="image" />
        全部
      </button>
      {categories.data?.map((category) => (
        <div key={category.id} className="vyr-side-item">
          <button
            type="button"
            aria-current={current === category.id ? 'page' : undefined}
            onClick={() => void navigate(`${ALBUM}?category=${encodeURIComponent(category.id)}`)}
          >
            <Icon name="folder" />
            <span className="truncate">{category.name}</span>
            <span className="num">{category.count}</span>
          </button>
          {!category.protected && (
            <IconButton
              icon="trash-2"
              iconSize={14}
              label={`删除分类 ${category.name}`}
              disabled={busy || locked}
              onClick={() => void remove(category)}
            />
          )}
        </div>
      ))}
      {naming ? (
        <AlbumCategoryForm
          known={categories.data ?? []}
          busy={running === 'create'}
          locked={busy || locked}
          onSubmit={(send) => void create(send)}
          onClose={() => setNaming(false)}
        />
      ) : (
        <button
          type="button"
          onClick={() => {
            dismiss()
            setNaming(true)
          }}
        >
          <Icon name="folder-plus" />
          新建分类
        </button>
      )}
      <InlineMessage
        {...(message.ok
          ? { text: categories.error, ok: false, onReadAgain: categories.reload }
          : message)}
      />
      {dialog}
    </div>
  )
}

const selectedCategory = (search: string) => new URLSearchParams(search).get('category') ?? ''
