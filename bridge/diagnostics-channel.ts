import type { BridgeReply, ChannelFailures, SendRequest } from './channel.ts'

/** Binds a signed-in console to the host's diagnostics and hands over what the console saw. */
export const DIAGNOSTICS_CHANNEL = 'vyr:diagnostics'

export interface DiagnosticsFacet {
  attach(token: string): Promise<BridgeReply<unknown>>
  report(token: string, event: unknown): Promise<BridgeReply<unknown>>
  collect(token: string): Promise<BridgeReply<unknown>>
  acknowledge(token: string, checkpoint: unknown): Promise<BridgeReply<unknown>>
  detach(): Promise<BridgeReply<null>>
}

export function diagnosticsFacet(send: SendRequest): DiagnosticsFacet {
  const ask = (request: Record<string, unknown>) => send(request) as Promise<BridgeReply<unknown>>
  return {
    attach: (token) => ask({ action: 'attach', token }),
    report: (token, event) => ask({ action: 'report', token, event }),
    collect: (token) => ask({ action: 'collect', token }),
    acknowledge: (token, checkpoint) => ask({ action: 'acknowledge', token, checkpoint }),
    detach: () => ask({ action: 'detach' }) as Promise<BridgeReply<null>>,
  }
}

export const DIAGNOSTICS_FAILURES: ChannelFailures = {
  sender: { code: 'UNTRUSTED_RENDERER', message: '此页面不能读取客户端诊断' },
  request: { code: 'INVALID_REQUEST', message: '诊断请求无效' },
  general: { code: 'DIAGNOSTICS_FAILED', message: '收集客户端日志失败，请重试' },
}

export const DIAGNOSTICS_ACTIONS = ['attach', 'report', 'collect', 'acknowledge', 'detach'] as const
export const DIAGNOSTICS_KEYS = ['action', 'token', 'checkpoint', 'event']
