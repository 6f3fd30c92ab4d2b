import { SCRIPT_FAILURES } from '#bridge/diagnostics-channel.ts'
import { oneOf } from '#bridge/shapes.ts'
import { desktopBridge } from '../session/bridge.ts'
import { clientToken } from '../session/session-store.ts'
import { isExpectedFailure } from './expected-failure.ts'

/** What the host is told at once, without any text of the failure. */
export type RendererErrorReport = { kind: 'renderer' } & (ScriptErrorReport | StalledRequestReport)

type ScriptErrorSource = 'window-error' | 'unhandled-rejection' | 'console-error'

interface ScriptErrorReport {
  source: ScriptErrorSource
  code: string
  /** Only for a failure in one of the console's own script files. */
  asset?: string
  line?: number
  column?: number
}

interface StalledRequestReport {
  source: 'api-stalled'
  code: 'REQUEST_STALLED'
  method: string
  path: string
  elapsedMs: number
  stalledMs: number
  thresholdMs: number
  observation: true
}

const isErrorCode = oneOf(SCRIPT_FAILURES)

export function reportRendererError(
  source: ScriptErrorSource,
  error: unknown,
  file = '',
  line = 0,
  column = 0,
): void {
  if (isExpectedFailure(error)) return
  const code = codeOf(source, error)
  const asset = ownScript(file)
  sendReport({ kind: 'renderer', source, code, ...(asset && { asset, line, column }) })
}

/** Only the desktop's client has a host that listens. */
export function sendReport(report: RendererErrorReport): void {
  const token = clientToken()
  if (!token) return
  desktopBridge()
    ?.diagnostics?.report?.(token, report)
    .catch(() => {})
}

function codeOf(source: ScriptErrorSource, error: unknown): string {
  if (error instanceof Error) return isErrorCode(error.name) ? error.name : 'Error'
  return source === 'window-error' ? 'ResourceLoadError' : 'Error'
}

function ownScript(file: string): string {
  if (!file || !URL.canParse(file, location.href)) return ''
  const { protocol, host, pathname } = new URL(file, location.href)
  const isOwn = protocol === location.protocol && host === location.host
  return isOwn && /^\/assets\/[\w-]{1,100}\.js$/u.test(pathname) ? pathname : ''
}
