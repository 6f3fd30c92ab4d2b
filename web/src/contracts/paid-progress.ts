import { oneOf } from '#bridge/shapes.ts'
import { ensure } from './readers.ts'

/** Paid work on several things. What is done is charged, what is still to come is held. */
export interface PaidProgress {
  status: 'pending' | 'succeeded' | 'partial' | 'failed'
  completed: number
  total: number
  unitCost: number
  cost: number
  reserved: number
}

const isStatus = oneOf(['pending', 'succeeded', 'partial', 'failed'])

/** Refuses a state whose own counts and amounts disagree with what was done. */
export function readPaidProgress(
  state: Record<string, unknown>,
  { completed, total, unitCost }: Pick<PaidProgress, 'completed' | 'total' | 'unitCost'>,
  message: string,
): PaidProgress {
  const { status } = state
  ensure(isStatus(status) && completed <= total, message)
  const reserved = status === 'pending' ? (total - completed) * unitCost : 0
  const amounts = { completed, total, cost: completed * unitCost, reserved }
  ensure(
    Object.entries(amounts).every(([name, amount]) => state[name] === amount),
    message,
  )
  return { status, unitCost, ...amounts }
}

/** Whether the outcome agrees with how much was done. */
export function isSoundOutcome({ status, completed, total }: PaidProgress): boolean {
  if (status === 'succeeded') return completed === total
  if (status === 'failed') return completed === 0
  return status === 'pending' || (completed > 0 && completed < total)
}
