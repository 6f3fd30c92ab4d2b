import type { PlatformKey } from '#bridge/platforms.ts'
import { isRecord } from '#bridge/shapes.ts'
import { membersOf } from '../../core/foreign-data.ts'
import type { HttpFetch } from '../../core/http.ts'
import { sleep } from '../../core/timers.ts'
import type { ControlCommandContext } from '../../link/control-command.ts'
import { LOGIN_CHECK_FAILURES, askService, ServiceRequestError } from '../service-request.ts'

/** What the service learns of one account. */
export interface PlatformResult {
  platformKey: PlatformKey
  accountId: string
  outcome: 'ready' | 'expired' | 'missing-local' | 'probe-error' | 'aborted'
  /** A window was opened for the account, and has been closed again. */
  windowsClosed: boolean
  httpVerified?: boolean
  qualification?: 'clear' | 'blocked'
  qualificationCode?: string
  probeReason?: string
  aiAssisted?: true
  aiVerdict?: string
}

export interface PlatformFindings extends Omit<
  PlatformResult,
  'probeReason' | 'aiAssisted' | 'aiVerdict'
> {
  reason?: string
  /** What the service's assistance made of the page, where it was asked. */
  aiVerdict?: string
}

const ALLOWED_AI_VERDICTS = [
  'logged-in',
  'logged-in-unverified',
  'dismissed-modal',
  'login-required',
  'verification-required',
  'qualification-required',
  'account-banned',
  'uncertain',
]

/** Lets only known words through. */
export function publicPlatformResult({
  reason = '',
  aiVerdict,
  ...result
}: PlatformFindings): PlatformResult {
  const explained = result.outcome !== 'ready' && result.outcome !== 'missing-local'
  return {
    ...result,
    ...(explained && /^[a-z][a-z0-9_-]{1,63}$/u.test(reason) && { probeReason: reason }),
    ...(aiVerdict !== undefined && { aiAssisted: true }),
    ...(aiVerdict !== undefined && ALLOWED_AI_VERDICTS.includes(aiVerdict) && { aiVerdict }),
  }
}

/** The form that older services know. */
function legacyPlatformResult({ platformKey, accountId, outcome, windowsClosed }: PlatformResult) {
  return { platformKey, accountId, outcome, windowsClosed }
}

export interface LoginCheckReport {
  status: 'running' | 'completed' | 'failed'
  code?: string
  platforms?: PlatformResult[]
}

const ATTEMPTS = 3
const RETRY_STEP_MS = 250

/** Tells the service how the check behind one command goes on. */
export class LoginCheckReporter {
  private readonly service: { apiBase: string; fetch: HttpFetch }
  private readonly command: Pick<ControlCommandContext, 'commandId' | 'token'>
  /** Rises with every report, so that a late one never covers a newer. */
  private revision = 0

  constructor(
    service: { apiBase: string; fetch: HttpFetch },
    command: Pick<ControlCommandContext, 'commandId' | 'token'>,
  ) {
    this.service = service
    this.command = command
  }

  /** Throws when the service never confirmed the report. */
  async report({ platforms, ...report }: LoginCheckReport): Promise<void> {
    this.revision += 1
    let rows: object[] | undefined = platforms
    for (let attempt = 1; ;) {
      try {
        await this.send({ ...report, platforms: rows })
        return
      } catch (error) {
        const refused = error instanceof ServiceRequestError && error.status === 400
        if (refused && platforms?.length && rows === platforms) {
          rows = platforms.map(legacyPlatformResult)
          continue
        }
        if (attempt === ATTEMPTS) throw error
        await sleep(attempt * RETRY_STEP_MS)
        attempt += 1
      }
    }
  }

  private async send(report: object): Promise<void> {
    const { revision } = this
    const { commandId: id, token } = this.command
    const updatedAt = new Date().toISOString()
    const result = { id, kind: 'check-platform-logins', updatedAt, revision, ...report }
    const reply = await askService(
      this.service,
      {
        path: '/desktop/monitor-control/results',
        token,
        method: 'POST',
        body: { results: [result] },
      },
      LOGIN_CHECK_FAILURES,
    )
    const acknowledged = membersOf(reply).acknowledged
    const delivered =
      Array.isArray(acknowledged) &&
      acknowledged.some(
        (entry) => isRecord(entry) && entry.id === id && entry.revision === revision,
      )
    if (!delivered) throw new Error('the service did not acknowledge the report')
  }
}
