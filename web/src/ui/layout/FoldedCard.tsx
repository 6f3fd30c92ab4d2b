import type { ReactNode } from 'react'

/** A card that shows only its title until it is opened. */
export function FoldedCard({ title, children }: { title: string; children: ReactNode }) {
  return (
    <details className="vyr-card">
      <summary className="px-5 py-3 font-semibold">{title}</summary>
      <div className="border-t border-line">{children}</div>
    </details>
  )
}
