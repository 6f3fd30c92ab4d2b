import type { BridgeReply } from '#bridge/channel.ts'
import { errorMessage } from '../../../api/replies.ts'
import { callFacet } from '../../../session/bridge.ts'

/**
 * For what the host keeps a record of itself, and goes on with when it is asked again. Its own words
 * tell more than that an answer is missing.
 */
export async function askHost<T>(reply: Promise<BridgeReply<T>>): Promise<T> {
  try {
    return await callFacet(reply)
  } catch (cause) {
    throw new Error(errorMessage(cause, '操作未完成'), { cause })
  }
}
