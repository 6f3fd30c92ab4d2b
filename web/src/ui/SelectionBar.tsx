import type { ReactNode } from 'react'

/** Floats above the page while rows are selected: what is chosen at the left, actions at the right. */
export function SelectionBar({ summary, children }: { summary: ReactNode; children: ReactNode }) {
  return (
    <div className="vyr-bar" role="region" aria-label="批量操作">
      <span role="status">{summary}</span>
      <div className="vyr-actions">{children}</div>
    </div>
  )
}
