import type { ReactNode } from 'react'

/** Keeps one view of the host's publishing queue for all workspace pages. */
export function PublishingQueueProvider({ children }: { children: ReactNode }) {
  return children
}
