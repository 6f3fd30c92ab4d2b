import type { ReactNode } from 'react'

interface FoldProps {
  summary: string
  open?: boolean
  children: ReactNode
}

/** Lines of a report that fold away below their summary. */
export function Fold({ summary, open, children }: FoldProps) {
  return (
    <details open={open} className="min-w-0">
      <summary>{summary}</summary>
      <div className="soft grid grid-cols-1 gap-1 pb-2 pl-3.5">{children}</div>
    </details>
  )
}
