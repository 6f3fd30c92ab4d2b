import { useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { errorMessage } from '../../../api/replies.ts'
import type { JournalView, WriteJournal } from '../../../features/funds/write-journal.ts'

/** Opens the journal of whoever is signed in. Throws when its record can't be read. */
export type OpenJournal<Attempt extends { actorId: string }, Receipt> = (
  onChange: (view: JournalView<Attempt, Receipt>) => void,
) => WriteJournal<Attempt, Receipt>

/**
 * Keeps a journal open for as long as the page is shown; the workspace mounts its pages afresh for
 * every other owner. `onSettled` follows each end of a send, and each clearing of the record.
 */
export function useWriteJournal<Attempt extends { actorId: string }, Receipt>(
  open: OpenJournal<Attempt, Receipt>,
  onSettled?: () => void,
) {
  const journal = useRef<WriteJournal<Attempt, Receipt>>(undefined)
  const [view, setView] = useState<JournalView<Attempt, Receipt>>()
  const [error, setError] = useState('')

  const follow = useEffectEvent((next: JournalView<Attempt, Receipt>) => {
    setView(next)
    if (next.phase !== 'submitting') onSettled?.()
  })

  useLayoutEffect(() => {
    try {
      journal.current = open((next) => follow(next))
      setView(journal.current.view())
    } catch (cause) {
      setError(errorMessage(cause))
    }
    return () => journal.current?.dispose()
  }, [open])

  /** How the journal stands afterwards, whatever that is; false when it couldn't do it. */
  const attempt = async (work: (opened: WriteJournal<Attempt, Receipt>) => unknown) => {
    const opened = journal.current
    if (!opened || opened.view().phase === 'submitting') return false
    setError('')
    try {
      await work(opened)
      return opened.isCurrent() && opened.view().phase
    } catch (cause) {
      setError(errorMessage(cause))
      return false
    }
  }

  return {
    record: view?.record ?? null,
    running: view?.phase === 'submitting',
    /** No new write may start: the last one isn't acknowledged, or nobody knows of it. */
    locked: view?.phase !== 'idle',
    error,
    persistenceError: view?.persistenceError ?? '',
    start: (write: Attempt) => attempt((opened) => opened.start(write)),
    retry: () => attempt((opened) => opened.retry()),
    clear: () => attempt((opened) => opened.clearCompleted()),
    clearVerified: () => attempt((opened) => opened.clearVerified()),
  }
}
