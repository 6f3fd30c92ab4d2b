import { useRef, useState } from 'react'
import { readTabRecord, writeTabRecord } from '../../session/tab-storage.ts'

export interface StoredDraft<T> {
  draft: T
  /** The draft as it is now, for work that has waited since its render. */
  latest: () => T
  /** `undefined` removes the entry. */
  update: (change: (draft: T) => T) => void
  /** The storage refused the last change: the draft lives on, but not through a reload. */
  unsaved: boolean
}

/**
 * State that survives a reload of this tab. `read` gets the stored value and may throw; for nothing
 * stored, or something unreadable, it gets `undefined`. The key is read once: a component whose key
 * can change has to be rebuilt.
 */
export function useStoredDraft<T>(
  storageKey: string,
  read: (stored: unknown) => T,
): StoredDraft<T> {
  const [draft, setDraft] = useState(() => readTabRecord(storageKey, read) ?? read(undefined))
  const [unsaved, setUnsaved] = useState(false)
  const current = useRef(draft)

  const update = (change: (draft: T) => T) => {
    const next = change(current.current)
    current.current = next
    setDraft(next)
    setUnsaved(!writeTabRecord(storageKey, next))
  }

  return { draft, latest: () => current.current, update, unsaved }
}
