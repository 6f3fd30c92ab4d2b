/** What one look at a stored login has found out. */
export interface SessionProbeVerdict {
  outcome:
    | 'ready'
    | 'expired'
    /** The check itself failed, which says nothing about the login. */
    | 'probe-error'
    /** Only a window with the platform's own pages can tell. */
    | 'needs-live-fallback'
    | 'aborted'
    | 'unsupported-platform'
  reason: string
  /** An answer of the platform's own server decided it. */
  httpVerified: boolean
}

/** What an answer says about the login; undefined when it says nothing clear. */
export type LoginState = 'signed-in' | 'signed-out' | undefined

export function stateVerdict(platform: string, state: LoginState): SessionProbeVerdict {
  if (state === undefined) {
    return { outcome: 'probe-error', reason: `${platform}_check_unavailable`, httpVerified: false }
  }
  return state === 'signed-in'
    ? { outcome: 'ready', reason: `${platform}_creator_verified`, httpVerified: true }
    : { outcome: 'expired', reason: `${platform}_session_rejected`, httpVerified: true }
}
