import { isPlatformKey } from '#bridge/platforms.ts'
import { isRecord, oneOf } from '#bridge/shapes.ts'
import { RECHECK_DAYS } from '../../domain/publishing-options.ts'
import { either, isTime, matches, recordOf, text, type Shape, type Test } from '../readers.ts'

const RECHECK_DETAILS = [
  'verified',
  'platform-removed',
  'public-not-found',
  'under-review',
  'public-verified',
  'network-error',
  'content-mismatch',
  'challenge-suspected',
] as const

const isNull = oneOf([null])

const RECHECK = {
  id: text(),
  taskId: text(),
  platformKey: isPlatformKey,
  /** Days after publication. */
  node: oneOf(RECHECK_DAYS),
  plannedAt: isTime,
  executedAt: either(isNull, isTime),
  channel: oneOf(['desktop-recheck', 'server-fetch']),
  status: oneOf(['pending', 'claimed', 'completed']),
  /** What became of the post; null until someone has looked. */
  state: oneOf([null, 'alive', 'gone', 'unknown']),
  detail: either(oneOf([null, ...RECHECK_DETAILS]), matches(/^http-\d{3}$/u)),
  evidence: isRecord,
}

/** One look at whether a published post is still there. */
export type RecheckRecord = Shape<typeof RECHECK>

export const isRecheckRecord: Test<RecheckRecord> = (value): value is RecheckRecord =>
  recordOf(RECHECK)(value) &&
  (value.status === 'completed') === (value.state !== null && value.executedAt !== null)

/** The latest recheck of each day that has one. */
export type RecheckSummary = Partial<Record<RecheckRecord['node'], RecheckRecord>>

export const isRecheckSummary: Test<RecheckSummary> = (value): value is RecheckSummary =>
  isRecord(value) &&
  Object.entries(value).every(
    ([day, recheck]) => isRecheckRecord(recheck) && String(recheck.node) === day,
  )
