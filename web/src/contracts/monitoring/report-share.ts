import { isRecord } from '#bridge/shapes.ts'
import { asObject, ensure, textOr } from '../readers.ts'

/** A public link to a monitoring report or a brand evaluation. */
export interface ReportShare {
  /** The secret part of the link; empty when the service has kept no more than its digest. */
  token: string
  createdAt: string
  /** Null when the link holds until it is revoked. */
  expiresAt: string | null
}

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
  const token = textOr(members.token, '')
  const createdAt = textOr(members.createdAt, '')
  const expiresAt = textOr(members.expiresAt, null)
  return token || createdAt || expiresAt ? { token, createdAt, expiresAt } : null
}
