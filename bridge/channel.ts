import { hasOnlyKeys, isRecord, oneOf } from './shapes.ts'
import { UserFacingError } from './user-facing-error.ts'

/** What every channel but the login channel answers. */
export type BridgeReply<T> = { ok: true; data: T } | { ok: false; code: string; message: string }

/** Sends one request over a facet's channel: the preload's road to the host, or a test's. */
export type SendRequest = (request: Record<string, unknown>) => Promise<unknown>

/** Leaves out the members that the caller didn't give. */
export function given(members: Record<string, unknown>): Record<string, unknown> {
  return Object.fromEntries(Object.entries(members).filter(([, value]) => value !== undefined))
}

/** What a channel answers when it can't say anything more precise. */
export interface ChannelFailures {
  /** The caller is not the console in a main window. */
  sender: { code: string; message: string }
  /** The request has a shape or a key that the channel doesn't know. */
  request: { code: string; message: string }
  general: { code: string; message: string }
}

export function channelError(failure: { code: string; message: string }): UserFacingError {
  return new UserFacingError(failure.code, failure.message)
}

/**
 * The first test of every request: a plain object with an action of the channel and no key that the
 * channel doesn't know. The arguments are tested by the action's own parser.
 */
export function parseChannelRequest<Action extends string>(
  value: unknown,
  actions: readonly Action[],
  keys: readonly string[],
  failures: ChannelFailures,
): { action: Action; request: Record<string, unknown> } {
  if (!isRecord(value) || !hasOnlyKeys(value, keys)) throw channelError(failures.request)
  const { action } = value
  if (!oneOf(actions)(action)) throw channelError(failures.request)
  return { action, request: value }
}
