import { createContext, useContext, useEffect, useMemo, useState, type ReactNode } from 'react'
import { InlineMessage } from '../../ui/status/InlineMessage.tsx'
import { EMPTY_QUEUE, QueueLink, type QueueAction, type QueueView } from './queue-link.ts'

export interface PublishingQueue extends Omit<QueueView, 'refusal'> {
  /** Settles when the host has answered, and never fails. */
  action: QueueAction
}

const QueueContext = createContext<PublishingQueue>({ ...EMPTY_QUEUE, action: async () => {} })

/** The host's publishing queue as the whole workspace sees it. */
export const usePublishingQueue = (): PublishingQueue => useContext(QueueContext)

/** Keeps one view of the host's publishing queue for all workspace pages. */
export function PublishingQueueProvider({ children }: { children: ReactNode }) {
  const [view, setView] = useState(EMPTY_QUEUE)
  const [link] = useState(() => new QueueLink(setView))
  useEffect(() => link.follow(), [link])

  const { state, error, busy, refusal } = view
  const queue = useMemo(
    () => ({ state, error, busy, action: link.action }),
    [state, error, busy, link],
  )
  return (
    <QueueContext value={queue}>
      {children}
      <InlineMessage text={refusal} ok={false} onDismiss={link.dismissRefusal} />
    </QueueContext>
  )
}
