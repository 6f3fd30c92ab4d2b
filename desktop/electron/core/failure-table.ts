import { UserFacingError } from '#bridge/user-facing-error.ts'

export type Failure = readonly [code: string, message: string]

/** Builds an area's errors from its table. That goes by reason, since one code may have several texts. */
export function failuresFrom<Reason extends string>(table: Record<Reason, Failure>) {
  return (reason: Reason, cause?: unknown): UserFacingError => {
    const [code, message] = table[reason]
    return new UserFacingError(code, message, cause === undefined ? undefined : { cause })
  }
}
