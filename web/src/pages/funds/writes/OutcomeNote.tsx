import type { ReactNode } from 'react'
import { bringIntoView } from '../../../ui/focus/bring-into-view.ts'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../ui/status/Note.tsx'

const TONES = { pending: 'warning', succeeded: 'success', rejected: 'danger' } as const

interface OutcomeNoteProps {
  status: keyof typeof TONES
  title: string
  /** Which write it is about. */
  subject: string
  storageError: string
  actions: ReactNode
  children: ReactNode
}

/** The record of a journal. It locks the page, so it brings itself into view. */
export function OutcomeNote(props: OutcomeNoteProps) {
  const { status, title, subject, storageError, actions, children } = props
  return (
    <Note
      key={status}
      ref={bringIntoView}
      tone={TONES[status]}
      className="scroll-m-6"
      role="status"
    >
      <div className="flex flex-wrap items-center gap-x-6 gap-y-2">
        <div className="grid min-w-0 flex-[1_1_320px] gap-0.5">
          <p className="flex flex-wrap gap-x-3">
            <b>{title}</b>
            <span className="num">{subject}</span>
          </p>
          {children}
          <InlineMessage text={storageError} ok={false} />
        </div>
        <div className="vyr-actions">{actions}</div>
      </div>
    </Note>
  )
}
