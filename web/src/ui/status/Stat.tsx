import type { ReactNode } from 'react'
import { classNames } from '../class-names.ts'

interface StatProps {
  label: ReactNode
  /** Nothing while there is no data, which reads "—". */
  value?: ReactNode
  /** In small type after the value: "算力", "篇". */
  unit?: string
  /** The value is words or a time, too long for the size of a figure. */
  words?: boolean
  note?: ReactNode
}

/** One figure. Several stand side by side in a card of the class `vyr-figures`. */
export function Stat({ label, value = '—', unit, words = false, note }: StatProps) {
  return (
    <div className={classNames('vyr-stat', words && 'is-words')}>
      <span>{label}</span>
      <b>
        {value}
        {unit && <span className="dense muted">{` ${unit}`}</span>}
      </b>
      {note && <small>{note}</small>}
    </div>
  )
}
