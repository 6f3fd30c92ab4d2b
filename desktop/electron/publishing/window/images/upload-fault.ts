import { isTimeUp, within } from '../../../core/time-limit.ts'
import type { ImageUploadFailure } from '../window-contract.ts'

/** Why an image can't be delivered. It never carries anything of the page. */
export class UploadFault extends Error {
  readonly reason: ImageUploadFailure

  constructor(reason: ImageUploadFailure) {
    super(`The image was not delivered: ${reason}`)
    this.name = 'UploadFault'
    this.reason = reason
  }
}

export function reasonOf(error: unknown): ImageUploadFailure {
  return error instanceof UploadFault ? error.reason : 'injection-failed'
}

/** Fails with `command-timeout` at the limit, and with `cancelled` when the signal aborts. */
export async function bounded<T>(
  limitMs: number,
  signal: AbortSignal,
  work: Promise<T>,
): Promise<T> {
  try {
    return await within(limitMs, signal, work)
  } catch (error) {
    if (signal.aborted) throw new UploadFault('cancelled')
    throw isTimeUp(error) ? new UploadFault('command-timeout') : error
  }
}
