import { ConsoleApi } from '../../../api/index.ts'
import { errorMessage } from '../../../api/replies.ts'
import { checkDeletionReceipt } from '../../../contracts/monitoring/answer-sources.ts'
import type { Step } from '../../../session/session-scope.ts'

const CHUNK_SIZE = 1000

/** Chunk by chunk, each only after the receipt of the one before. What was deleted stays deleted. */
export async function deleteCitationRecords(
  recordIds: readonly string[],
  step: Step,
  signal: AbortSignal,
): Promise<void> {
  try {
    for (let start = 0; start < recordIds.length; start += CHUNK_SIZE) {
      const chunk = recordIds.slice(start, start + CHUNK_SIZE)
      const receipt = await step(() => ConsoleApi.deleteCitationStats(chunk, signal))
      checkDeletionReceipt(receipt, chunk.length)
    }
  } catch (cause) {
    signal.throwIfAborted()
    const reason = errorMessage(cause, '删除未完成')
    throw new Error(`未全部完成，部分记录可能已删除。列表刷新后请核对再试。${reason}`, { cause })
  }
}
