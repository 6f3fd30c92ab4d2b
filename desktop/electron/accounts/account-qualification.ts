import { CredentialVaultError } from '#bridge/credential-vault-error.ts'
import type {
  PlatformAccountRow,
  QualificationAnswer,
  QualificationCode,
} from '#bridge/platform-auth-channel.ts'
import type { PlatformKey } from '#bridge/platforms.ts'
import { isRecord } from '#bridge/shapes.ts'
import type { AccountCall } from './account-call.ts'
import type { BrowserCookie } from './browser-cookie.ts'

/** Platforms that let people sign in long before they may publish. */
export const QUALIFICATION_PROBE_PLATFORMS: readonly PlatformKey[] = [
  'sohu',
  'netease',
  'dayu',
  'csdn',
]

/** What the service keeps with the account. The others it hears of when an article is published. */
export const SERVER_QUALIFICATION_CODES: readonly QualificationCode[] = [
  'SH_REALNAME_REQUIRED',
  'SH_ACCOUNT_REVIEW_REQUIRED',
  'NE_ACCOUNT_SETUP_REQUIRED',
]

export type QualificationProbeResult =
  | { outcome: 'clear' | 'inconclusive' | 'unsupported' }
  | { outcome: 'blocked'; code: QualificationCode; observedAt: string }

/** Looks into the platform's editor with the account's stored login. Never fails. */
export type RunQualificationProbe = (account: {
  platformKey: PlatformKey
  cookies: BrowserCookie[]
  /** Aborts when the console's login ends. */
  signal: AbortSignal
}) => Promise<QualificationProbeResult>

/** Finds out whether the platform lets the account publish. Whatever comes out, it stays bound. */
export async function probeQualification(
  call: AccountCall,
  row: PlatformAccountRow,
  runProbe: RunQualificationProbe,
): Promise<QualificationAnswer> {
  const login = row.status === 'active' ? await call.findLogin(row) : undefined
  if (!login) return { outcome: 'inconclusive' }
  const result = await runProbe({
    platformKey: row.platformKey,
    cookies: login.cookies,
    signal: call.scope.signal,
  })
  call.stillCurrent()
  if (result.outcome === 'clear') {
    return { outcome: 'clear', qualificationAt: new Date().toISOString() }
  }
  if (result.outcome !== 'blocked') return { outcome: result.outcome }
  const { code, observedAt } = result
  const recordedAt = SERVER_QUALIFICATION_CODES.includes(code)
    ? await report(call, row.id, { code, observedAt })
    : undefined
  return { outcome: 'blocked', code, qualificationAt: recordedAt ?? observedAt }
}

/** Answers the time that the service has recorded, if it has. */
async function report(
  call: AccountCall,
  rowId: string,
  body: { code: QualificationCode; observedAt: string },
): Promise<string | undefined> {
  try {
    const path = `/platform-accounts/${rowId}/qualification-probe`
    const reply = await call.ask({ path, method: 'POST', body })
    const qualificationAt = isRecord(reply) ? reply.qualificationAt : undefined
    return typeof qualificationAt === 'string' ? qualificationAt : undefined
  } catch (error) {
    if (error instanceof CredentialVaultError && error.code === 'SESSION_EXPIRED') throw error
    return undefined
  }
}
