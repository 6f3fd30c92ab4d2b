import type {
  PlatformAccountRow,
  QualificationAnswer,
  QualificationCode,
} from '#bridge/platform-auth-channel.ts'
import type { PlatformKey } from '#bridge/platforms.ts'
import { membersOf } from '../../core/foreign-data.ts'
import type { AccountCall } from '../account-call.ts'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'
import { isSignedOut, type ServiceRequest } from '../service-request.ts'

/** What the service keeps with the account. The others it hears of when an article is published. */
const SERVER_QUALIFICATION_CODES: readonly QualificationCode[] = [
  'SH_REALNAME_REQUIRED',
  'SH_ACCOUNT_REVIEW_REQUIRED',
  'NE_ACCOUNT_SETUP_REQUIRED',
]

export type QualificationProbeResult =
  | { outcome: 'clear' | 'inconclusive' | 'unsupported' }
  | { outcome: 'blocked'; code: QualificationCode; observedAt: string }

/** Looks into the platform's editor with the account's stored login. Never fails. */
export type RunQualificationProbe = (account: {
  accountId: string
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
    accountId: row.accountId,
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
  const recordedAt = await reportBlocker((request) => call.ask(request), row.id, result)
  return { outcome: 'blocked', code, qualificationAt: recordedAt ?? observedAt }
}

/**
 * Tells the service what keeps an account from publishing, where the service keeps that. Answers the time
 * that it has recorded, if it has.
 */
export async function reportBlocker(
  ask: (request: Omit<ServiceRequest, 'token'>) => Promise<unknown>,
  rowId: string,
  { code, observedAt }: { code: QualificationCode; observedAt: string },
): Promise<string | undefined> {
  if (!SERVER_QUALIFICATION_CODES.includes(code)) return undefined
  try {
    const path = `/platform-accounts/${encodeURIComponent(rowId)}/qualification-probe`
    const reply = await ask({ path, method: 'POST', body: { code, observedAt } })
    const qualificationAt = membersOf(reply).qualificationAt
    return typeof qualificationAt === 'string' ? qualificationAt : undefined
  } catch (error) {
    if (isSignedOut(error)) throw error
    return undefined
  }
}
