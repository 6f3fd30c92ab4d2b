import type { CheckpointRecheckRow } from '../../publishing/results/recheck-row.ts'
import { XIAOHONGSHU_CHECKPOINTS } from './receipt/receipt-checkpoint.ts'
import { recoverXiaohongshuReceipt } from './receipt/receipt-recovery.ts'
import { publicXiaohongshuLongformUrl } from './xiaohongshu-addresses.ts'

/** A note is never searched for by its title: only its checkpoint tells which one is ours. */
export const XIAOHONGSHU_RECHECK: CheckpointRecheckRow = {
  publicUrl: publicXiaohongshuLongformUrl,
  checkpoint: {
    read: (stored, record) => XIAOHONGSHU_CHECKPOINTS.read(stored, record),
    recover: recoverXiaohongshuReceipt,
  },
}
