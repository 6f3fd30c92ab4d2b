/*
 * Asks for the name of an album category in a small inline form and hands it to the caller. Only
 * the typed text is kept here; `busy` comes from the parent, and Escape or the cancel button
 * merely calls `onClose`, so the parent decides when the form goes away.
 */
import { useState } from 'react'
import { Button } from '../ui/Button.tsx'
import { focusOnMount } from './focus-on-mount.ts'

export interface AlbumCategoryFormProps {
  busy: boolean
  onSubmit: (name: string) => Promise<void>
  onClose: () => void
}

export function AlbumCategoryForm({ busy, onSubmit, onClose }: AlbumCategoryFormProps) {
  const [name, setName] = useState('')
  return (
    <form
      className="flex flex-wrap gap-1.5 py-1"
      onSubmit={(event) => {
        event.preventDefault()
        // A name of blanks alone does nothing; " 产品 " arrives as "产品". The promise isn't awaited,
        // so `onSubmit` has to deal with its own failures.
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
        onKeyDown={(event) => event.key === 'Escape' && onClose()}
      />
      <Button type="submit" kind="primary" small busy={busy}>
        确定
      </Button>
      <Button kind="quiet" small onClick={onClose}>
        取消
      </Button>
    </form>
  )
}
