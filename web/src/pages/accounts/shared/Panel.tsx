import type { ReactNode } from 'react'
import { Button } from '../../../ui/controls/Button.tsx'
import { Card } from '../../../ui/layout/Card.tsx'

interface PanelProps {
  title: string
  description: string
  closeLabel: string
  /** It can't be closed now. */
  locked: boolean
  onClose: () => void
  children: ReactNode
}

/** An editor that opens above the directory. */
export function Panel({ title, description, closeLabel, locked, onClose, children }: PanelProps) {
  return (
    <Card
      ref={reveal}
      data-focus-layer
      tabIndex={-1}
      aria-label={title}
      className="scroll-mt-24 outline-none"
    >
      <div className="vyr-card-head flex-nowrap">
        <div className="min-w-0 flex-1">
          <h2>{title}</h2>
          <p className="soft dense">{description}</p>
        </div>
        <Button kind="quiet" disabled={locked} onClick={onClose}>
          {closeLabel}
        </Button>
      </div>
      <div className="vyr-card-body grid grid-cols-1 gap-4">{children}</div>
    </Card>
  )
}

/** The row that opened the panel may be far below it. */
function reveal(panel: HTMLElement | null): void {
  if (!panel) return
  if (!panel.contains(document.activeElement)) panel.focus({ preventScroll: true })
  panel.scrollIntoView({ block: 'nearest' })
}
