import { useState } from 'react'
import {
  type Action,
  type ActionMessage,
  type Touched,
  useAction,
} from '../../../ui/hooks/use-action.ts'

export type PageActions = ReturnType<typeof usePageActions>

/** The page's one action at a time, and what the page says of how things ended. */
export function usePageActions(touches: readonly Touched[]) {
  const action = useAction(touches)
  const [said, say] = useState<ActionMessage>()
  /** A line that stays on the page, where the message is a dialog. */
  const [notice, setNotice] = useState('')

  const starting = (begin: typeof action.run) => (failure: string, work: Action) => {
    say(undefined)
    void begin(failure, work)
  }

  return {
    busy: action.busy,
    locked: action.locked,
    run: starting(action.run),
    look: starting(action.look),
    message: said ?? action.message,
    say,
    dismiss: () => {
      action.dismiss()
      say(undefined)
    },
    notice,
    setNotice,
  }
}
