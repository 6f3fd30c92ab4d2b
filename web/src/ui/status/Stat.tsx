import type { ReactNode } from 'react'

interface StatProps {
  label: ReactNode
  /** Nothing while there is no data, which reads "—". */
  value?: ReactNode
  note?: ReactNode
}

/** One figure. Several stand side by side in a card of the class `vyr-figures`. */
export function Stat({ label, value = '—', note }: StatProps) {
  return (
    <div className="vyr-stat">
      <span>{label}</span>
      <b>{value}</b>
      {note && <small>{note}</small>}
    </div>
  )
}
