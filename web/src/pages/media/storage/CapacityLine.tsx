import type { ComponentProps, ReactNode } from 'react'
import type { Capacity } from './capacity.ts'

interface CapacityLineProps extends ComponentProps<'div'> {
  capacity: Capacity | undefined
  describe: (capacity: Capacity) => string
  /** Offered while there is something to purge. */
  purge: ReactNode
}

/** How full a library is. An account without a quota has no such line. */
export function CapacityLine({ capacity, describe, purge, ...marks }: CapacityLineProps) {
  if (!capacity || capacity.maxBytes <= 0) return null
  return (
    <div className="dense muted" role="status" {...marks}>
      {describe(capacity)}
      {capacity.reclaimableCount > 0 && <> · {purge}</>}
    </div>
  )
}
