import type { ReactNode } from 'react'
import { classNames } from '../class-names.ts'

interface FactsProps {
  /** Side by side with their names above, as many as fit; otherwise one below the other. */
  across?: boolean
  children: ReactNode
}

/** Named values of one thing: an order, an account, a computer. */
export function Facts({ across = false, children }: FactsProps) {
  return <dl className={classNames('vyr-facts', across && 'is-across')}>{children}</dl>
}

/** A value that is missing or empty reads "—". */
export function Fact({ label, children }: { label: ReactNode; children?: ReactNode }) {
  return (
    <div>
      <dt>{label}</dt>
      <dd>{children || children === 0 ? children : '—'}</dd>
    </div>
  )
}
