import { isRecord } from '#bridge/shapes.ts'
import { membersOf } from '../../core/foreign-data.ts'
import { deadline } from '../../core/timers.ts'
import { isFailureCode } from '../../diagnostics/events/failure-code.ts'
import type { ControlCommandContext } from '../../link/control-command.ts'
import { LoginCheckReporter, type PlatformResult } from './login-check-report.ts'
import { LoginCheckRun, type LoginCheckRunOptions } from './login-check-run.ts'
import { LOGIN_CHECK_FAILURES, askService } from '../service-request.ts'

export interface PlatformLoginCheckOptions extends LoginCheckRunOptions {
  jobTimeoutMs?: number
}

export interface LoginCheckHooks {
  /** Throws once the window's login is no longer the one that the command came for. */
  assertCurrent: () => void
  /** Called once when an admitted check has ended, with everything it held. */
  finished: () => void
  /** Ends the user's unfinished authorisations: their windows would compete with the check's. */
  cancelAuthOps: (ownerId: string) => void
}

interface Job {
  ending: AbortController
  done: Promise<void>
}

/**
 * Checks all platform accounts of a signed-in user when the service orders it. The command is answered at
 * once; what the check finds travels in reports of its own. Stored logins stay as they are.
 */
export class PlatformLoginCheck {
  private readonly options: PlatformLoginCheckOptions
  private readonly jobs = new Map<string, Job>()
  /** How often an update has stopped all checks. */
  private stops = 0
  private disposed = false

  constructor(options: PlatformLoginCheckOptions) {
    this.options = options
  }

  /** Whether the check has been admitted. A user has one at a time. */
  async accept(context: ControlCommandContext, hooks: LoginCheckHooks): Promise<boolean> {
    const { ownerId, token, signal } = context
    const { stops } = this
    const refuses = () =>
      this.disposed || signal.aborted || this.stops !== stops || this.jobs.has(ownerId)
    if (refuses()) return false
    try {
      const user = await askService(this.options, { path: '/auth/me', token }, LOGIN_CHECK_FAILURES)
      if (!isRecord(user) || user.id !== ownerId || user.role !== 'client') return false
      hooks.assertCurrent()
    } catch {
      return false
    }
    // The same user may be signed in to another window, whose command was quicker, or an update has begun: it
    // has stopped only the checks that it knew, and would wait for this one in vain.
    if (refuses()) return false
    const ending = new AbortController()
    const done = this.perform(context, hooks, ending.signal).finally(() => {
      if (this.jobs.get(ownerId) === job) this.jobs.delete(ownerId)
      hooks.finished()
    })
    const job: Job = { ending, done }
    this.jobs.set(ownerId, job)
    return true
  }

  busy(ownerId?: string): boolean {
    return ownerId === undefined ? this.jobs.size > 0 : this.jobs.has(ownerId)
  }

  /** Completes when every check has reported how far it came. */
  async stopForUpdate(): Promise<void> {
    this.stops += 1
    const jobs = [...this.jobs.values()]
    for (const { ending } of jobs) ending.abort()
    await Promise.all(jobs.map(({ done }) => done))
  }

  dispose(): void {
    this.disposed = true
    for (const { ending } of this.jobs.values()) ending.abort()
    this.jobs.clear()
  }

  private async perform(
    command: ControlCommandContext,
    { assertCurrent, cancelAuthOps }: LoginCheckHooks,
    ending: AbortSignal,
  ): Promise<void> {
    const { jobTimeoutMs = 10 * 60_000 } = this.options
    const signal = deadline(jobTimeoutMs, command.sessionSignal, ending)
    const reporter = new LoginCheckReporter(this.options, command)
    const run = new LoginCheckRun(this.options, { command, assertCurrent, signal })
    cancelAuthOps(command.ownerId)
    await reporter.report({ status: 'running' }).catch(() => {})
    let platforms: PlatformResult[] = []
    try {
      platforms = await run.checkAccounts()
      await reporter.report({ status: 'completed', platforms })
    } catch (error) {
      const code = failureCode(error)
      await reporter.report({ status: 'failed', code, platforms }).catch(() => {})
    } finally {
      cancelAuthOps(command.ownerId)
    }
  }
}

function failureCode(error: unknown): string {
  const { code } = membersOf(error)
  return isFailureCode(code) ? code : 'PROBE_FAILED'
}
