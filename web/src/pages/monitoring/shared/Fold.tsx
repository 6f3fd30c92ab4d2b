import { useState, type ReactNode } from 'react'

/** Evidence behind a line of text. It can be long, so it is drawn only once it has been opened. */
export function Fold({ summary, children }: { summary: string; children: ReactNode }) {
  const [wasOpened, setWasOpened] = useState(false)
  return (
    <details className="min-w-0" onToggle={() => setWasOpened(true)}>
      <summary className="dense soft">{summary}</summary>
      {wasOpened && <div className="mt-2 grid grid-cols-1 gap-3">{children}</div>}
    </details>
  )
}
