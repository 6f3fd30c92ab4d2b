import {
  settledMonitorPhases,
  type EngineLoginSnapshot,
  type MonitorRunSnapshot,
} from '#bridge/monitor-snapshots.ts'
import type { EngineKey } from '#bridge/platforms.ts'
import { findLogin } from '../shared/engine-logins.ts'
import type { DesktopJob } from './desktop-job.ts'
import { loginExpiryNotice, UNTRIED_LOGIN } from './login-notices.ts'

export type EngineSelection = ReturnType<typeof engineSelection>

interface Outcome {
  completed: boolean
  failed: boolean
}

export function isRunActive({ phase }: MonitorRunSnapshot): boolean {
  return phase !== 'expired' && !settledMonitorPhases.has(phase)
}

/**
 * Which of a job's engines the next run asks, and why each can or can't be chosen. `manual` is what
 * the user has ticked, once they have. A run that hasn't ended is `locked` to its own engines.
 */
export function engineSelection(
  job: DesktopJob,
  logins: readonly EngineLoginSnapshot[],
  manual: readonly EngineKey[] | undefined,
  run: MonitorRunSnapshot | null,
  canRepeat: boolean,
) {
  const expired = run?.phase === 'expired'
  const locked = run !== null && isRunActive(run)

  const rows = job.engines.map((engine) => {
    const login = findLogin(logins, engine)
    const completed = job.completedEngines.includes(engine)
    const failed = job.failedEngines.includes(engine)
    const available =
      isUsable(login) && (canRepeat || (!completed && !expired)) && job.status !== 'cancelled'
    const suggested = available && !completed && login?.status === 'ready'
    const chosen = manual ? available && manual.includes(engine) : suggested
    const selected = locked ? (run.selectedEngines ?? job.engines).includes(engine) : chosen

    let reason =
      locked && selected ? runReason(run, engine) : loginReason(login, { completed, failed })
    if (run?.deferredEngines?.includes(engine)) reason = '本轮未执行（只读恢复）'
    return {
      engine,
      available,
      completed,
      failed,
      suggested,
      selected,
      reason: [reason, ...loginNotes(login)].join('；'),
    }
  })

  const chosen = rows.filter(({ selected }) => selected)
  return {
    locked,
    expired,
    rows,
    selected: chosen.map(({ engine }) => engine),
    retry: chosen.some(({ failed }) => failed || job.status === 'failed'),
    repeat: chosen.some(({ completed }) => completed),
  }
}

/** A saved login is checked before it is used. */
function isUsable(login: EngineLoginSnapshot | undefined): boolean {
  if (!login) return false
  return (
    login.status === 'ready' || (login.savedAt !== '' && ['saved', 'error'].includes(login.status))
  )
}

function runReason(run: MonitorRunSnapshot, engine: EngineKey): string {
  const result = run.results.find((one) => one.engine === engine)
  if (result?.error) return '本轮失败'
  if (result?.answer) return '本轮已取得回答'
  if (run.engine !== engine) return '本轮待执行'
  return run.busy ? '本轮执行中' : '等待核验或继续'
}

const LOGIN_REASONS = {
  error: '检测失败，可重试',
  saved: '会话已保存，执行前检测',
  ready: '已登录',
  opening: '正在检测',
  waiting: '需要登录',
  missing: '未登录',
}

function loginReason(
  login: EngineLoginSnapshot | undefined,
  { completed, failed }: Outcome,
): string {
  const status = login?.status ?? 'missing'
  if (status === 'ready' && completed) return '已完成，可再次执行'
  if (status === 'ready' && failed) return '可重试'
  if (status === 'waiting' && login?.code === 'ENGINE_VERIFICATION_REQUIRED') return '需要验证'
  return LOGIN_REASONS[status]
}

function loginNotes(login: EngineLoginSnapshot | undefined): string[] {
  if (login?.status !== 'ready' && login?.status !== 'saved') return []
  const expiry = loginExpiryNotice(login)
  return [
    ...(expiry ? [expiry.text] : []),
    ...(login.savedAt && !login.lastSuccessAt ? [UNTRIED_LOGIN] : []),
  ]
}
