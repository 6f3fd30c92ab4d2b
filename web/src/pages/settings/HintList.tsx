import type { ReactNode } from 'react'

/** Numbered sentences that explain a form. */
export function HintList({ hints }: { hints: readonly ReactNode[] }) {
  return (
    <ol className="soft dense grid list-decimal gap-2 pl-5 wrap-anywhere">
      {hints.map((hint, index) => (
        <li key={index}>{hint}</li>
      ))}
    </ol>
  )
}
