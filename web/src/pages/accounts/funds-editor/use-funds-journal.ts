import { useLayoutEffect, useReducer, useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import { errorMessage } from '../../../api/replies.ts'
import { PendingFundsOperation } from '../../../features/funds/pending-funds.ts'
import { getSessionToken } from '../../../session/session-store.ts'

export type FundsView = ReturnType<PendingFundsOperation['view']>

interface JournalState {
  /** Missing when the stored operation can't be read; `error` then says so. */
  journal?: PendingFundsOperation
  view: FundsView
  error: string
}

export type FundsJournal = JournalState & { reopen: () => void }

const IDLE: FundsView = { phase: 'idle', record: null, persistenceError: '' }

/** The actor's one funds operation in this tab, for as long as the page is shown. */
export function useFundsJournal(actorId: string): FundsJournal {
  const [state, setState] = useState<JournalState>({ view: IDLE, error: '' })
  const [opening, reopen] = useReducer((count: number) => count + 1, 0)

  // Before the first paint, so that a page with a stored operation never shows unlocked.
  useLayoutEffect(() => {
    try {
      const journal = new PendingFundsOperation({
        owner: { userId: actorId, token: getSessionToken() },
        storage: sessionStorage,
        send: ConsoleApi.accountFundsOperation,
        onChange: (view) => setState((last) => ({ ...last, view })),
      })
      setState({ journal, view: journal.view(), error: '' })
      return () => journal.dispose()
    } catch (failure) {
      setState({ view: IDLE, error: errorMessage(failure, '无法读取资金操作') })
      return undefined
    }
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- every opening reads anew
  }, [actorId, opening])

  return { ...state, reopen }
}
