import { AsyncLocalStorage } from 'node:async_hooks'

/**
 * What the host is doing right now, and for whom. It follows promises and timers by itself, so that a
 * failure deep inside a service can be attributed to the call that began it.
 */
export interface OperationContext {
  windowId: number
  /** The channel under which the work runs, in one word. */
  role: string
  action: string
  tokenDigest?: string
  /** Set for work that the service ordered. */
  commandId?: string
}

const operations = new AsyncLocalStorage<OperationContext>()

export function runOperation<T>(operation: OperationContext, work: () => T): T {
  return operations.run(operation, work)
}

export function currentOperation(): OperationContext | undefined {
  return operations.getStore()
}

/**
 * Keeps the present operation for listeners of windows and sessions: the runtime calls those from
 * outside, where no operation follows.
 */
export function captureOperation(): <T>(work: () => T) => T {
  const operation = operations.getStore()
  return (work) => (operation ? operations.run(operation, work) : work())
}
