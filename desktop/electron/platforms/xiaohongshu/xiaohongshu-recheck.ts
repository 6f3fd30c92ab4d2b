import type { CheckpointResultSource } from '../../publishing/results/result-source.ts'
import { XIAOHONGSHU_CHECKPOINTS } from './receipt/receipt-checkpoint.ts'
import { recoverXiaohongshuReceipt } from './receipt/xiaohongshu-receipt-recovery.ts'
import { publicXiaohongshuLongformUrl } from './xiaohongshu-addresses.ts'

/** A note is never searched for by its title: only its checkpoint tells which one is ours. */
export const XIAOHONGSHU_RECHECK: CheckpointResultSource = {
  publicUrl: publicXiaohongshuLongformUrl,
  checkpoint: {
    read: (stored, record) => XIAOHONGSHU_CHECKPOINTS.read(stored, record),
    recover: recoverXiaohongshuReceipt,
  },
}
