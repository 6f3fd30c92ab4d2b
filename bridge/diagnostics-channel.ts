import {
  channelError,
  parseChannelRequest,
  type BridgeReply,
  type ChannelFailures,
  type SendRequest,
} from './channel.ts'

/** Binds a signed-in console to the host's diagnostics and hands over what the console saw. */
export const DIAGNOSTICS_CHANNEL = 'vyr:diagnostics'

/** What the host has to say in an error log that the user sends. */
export interface DesktopLogCollection {
  /** Names the log as it stands. Acknowledge it once the service has the log. */
  checkpoint: number
  /** Empty when nothing went wrong. */
  latestErrorSummary: string
  /** One line for each failure, newest first. */
  logContent: string
  /** The client's build and the computer that it runs on. */
  clientInfo: Record<string, unknown>
}

/** How a failure of a script or of its loading is named, in the page and in the host. */
export const SCRIPT_FAILURES = [
  'Error',
  'TypeError',
  'ReferenceError',
  'RangeError',
  'SyntaxError',
  'URIError',
  'EvalError',
  'ResourceLoadError',
] as const

/** Only for client accounts; the host confirms the token at the service once for each login. */
export interface DiagnosticsFacet {
  /** Starts everything that the host does for a signed-in window: heartbeat, control, reports. */
  attach(token: string): Promise<BridgeReply<null>>
  /** Reports a failure of the page itself. The host takes only what it knows of the event. */
  report(token: string, event: object): Promise<BridgeReply<null>>
  collect(token: string): Promise<BridgeReply<DesktopLogCollection>>
  /** Drops the part of the log that the checkpoint names, and nothing that came since. */
  acknowledge(token: string, checkpoint: number): Promise<BridgeReply<null>>
  detach(): Promise<BridgeReply<null>>
}

export function diagnosticsFacet(send: SendRequest): DiagnosticsFacet {
  const ask = (request: Record<string, unknown>) => send(request) as Promise<BridgeReply<null>>
  return {
    attach: (token) => ask({ action: 'attach', token }),
    report: (token, event) => ask({ action: 'report', token, event }),
    collect: (token) =>
      send({ action: 'collect', token }) as Promise<BridgeReply<DesktopLogCollection>>,
    acknowledge: (token, checkpoint) => ask({ action: 'acknowledge', token, checkpoint }),
    detach: () => ask({ action: 'detach' }),
  }
}

export const DIAGNOSTICS_FAILURES: ChannelFailures = {
  sender: { code: 'UNTRUSTED_RENDERER', message: '此页面不能读取客户端诊断' },
  request: { code: 'INVALID_REQUEST', message: '诊断请求无效' },
  general: { code: 'DIAGNOSTICS_FAILED', message: '收集客户端日志失败，请重试' },
}

const ACTIONS = ['attach', 'report', 'collect', 'acknowledge', 'detach'] as const
export type DiagnosticsAction = (typeof ACTIONS)[number]
const KEYS = ['action', 'token', 'checkpoint', 'event']

/** Tells the action only: whose token it is comes before its arguments. */
export function parseDiagnosticsRequest(value: unknown): {
  action: DiagnosticsAction
  request: Record<string, unknown>
} {
  const parsed = parseChannelRequest(value, ACTIONS, KEYS, DIAGNOSTICS_FAILURES)
  if ('event' in parsed.request && parsed.action !== 'report') {
    throw channelError(DIAGNOSTICS_FAILURES.request)
  }
  return parsed
}
