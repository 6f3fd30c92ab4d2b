import { isRecord } from '#bridge/shapes.ts'
import { asText, lenient, textOrNull } from '../lenient.ts'
import { asObject, ensure } from '../readers.ts'

const readMembers = lenient({
  /** The secret part of the link; empty when the service has kept no more than its digest. */
  token: asText,
  createdAt: asText,
  /** Null when the link holds until it is revoked. */
  expiresAt: textOrNull,
})
/** A public link to a monitoring report or a brand evaluation. */
export type ReportShare = ReturnType<typeof readMembers>

export interface ShareState {
  share: ReportShare | null
}

export function parseMonitorShareState(reply: unknown): ShareState {
  return { share: readShare(shareMembers(reply)) }
}

/** The service goes on describing a link to an evaluation after its end. */
export function parseEvaluationShareState(reply: unknown): ShareState {
  const members = shareMembers(reply)
  const isOver = members.status === 'revoked' || members.status === 'expired'
  return { share: isOver ? null : readShare(members) }
}

function shareMembers(reply: unknown): Record<string, unknown> {
  ensure(isRecord(reply), '分享状态响应无效')
  if (reply.share === undefined) return reply
  return asObject(reply.share)
}

function readShare(members: Record<string, unknown>): ReportShare | null {
  const share = readMembers(members)
  return share.token || share.createdAt || share.expiresAt ? share : null
}
