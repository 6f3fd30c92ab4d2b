import type { PlatformCheckpoints } from '../checkpoints/receipt-checkpoints.ts'
import type { ResultRules } from '../manager/manager-contract.ts'
import { canArmReceiptFollowup, canFollowReceipt } from './followups/followup-rules.ts'
import type { ResultSources } from './result-source.ts'
import { recheckPublishingResult } from './recheck-publishing-result.ts'

/** What the manager needs to settle open results on these platforms. */
export function resultRules(table: ResultSources, checkpoints: PlatformCheckpoints): ResultRules {
  return {
    platforms: table,
    createReceiptCheckpoint: (candidate, record, prepared) =>
      checkpoints.create(candidate, record, prepared),
    readReceiptCheckpoint: (value, record) => checkpoints.read(value, record),
    canArmReceiptFollowup: (record) => canArmReceiptFollowup({ table, checkpoints }, record),
    canFollowReceipt: (record, row, now) =>
      canFollowReceipt({ table, checkpoints }, record, row, now),
    recheckResult: (input) => recheckPublishingResult(table, input),
  }
}
