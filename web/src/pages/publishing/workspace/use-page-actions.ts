import { useState } from 'react'
import { type Action, NOT_SAID, useAction } from '../../../ui/hooks/use-action.ts'

interface PageMessage {
  text: string
  /** Said by whoever writes the text: the words of a refusal can sound like a success. */
  ok: boolean
}

/** The page's one action at a time, and what the page says of how things ended. */
export function usePageActions() {
  const action = useAction(NOT_SAID)
  const [said, say] = useState<PageMessage>()
  /** A line that stays on the page, where the message is a dialog. */
  const [notice, setNotice] = useState('')

  return {
    busy: action.busy,
    run: (failure: string, work: Action) => {
      say(undefined)
      void action.run(failure, work)
    },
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
