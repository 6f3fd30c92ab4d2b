import type { UserRecord } from '../../../contracts/accounts/user-record.ts'
import { asObject, numberOr } from '../../../contracts/readers.ts'

/** Web users have no page on which to set up a model, so the mark only stops their generations. */
export function hasStrayModelMark({ role, independentModel }: UserRecord): boolean {
  return role === 'user' && independentModel === true
}

export function describeClearedMarks(reply: unknown): string {
  const cleared = numberOr(asObject(reply).cleared, 0)
  return cleared > 0 ? `已清除 ${cleared} 个网页用户的独立模型误标` : '没有需要清除的误标'
}
