import type { ReactNode } from 'react'
import { Icon } from '../../../../ui/Icon.tsx'
import { runGroupLine, type RunGroup } from './report-rows.ts'

interface RunGroupToggleProps {
  group: RunGroup
  expanded: boolean
  onToggle: () => void
  /** Ends the line below the question. */
  children?: ReactNode
}

/** The heading of one asking of a question, which unfolds its answers. */
export function RunGroupToggle({ group, expanded, onToggle, children }: RunGroupToggleProps) {
  return (
    <button
      type="button"
      className="flex min-w-0 flex-1 items-center gap-2 px-4 py-2 text-left -outline-offset-2"
      aria-expanded={expanded}
      onClick={onToggle}
    >
      <Icon name={expanded ? 'chevron-down' : 'chevron-right'} className="muted" />
      <span className="min-w-0 wrap-anywhere">
        {group.question}
        <span className="cap muted num block">
          {runGroupLine(group)}
          {children}
        </span>
      </span>
    </button>
  )
}
