import type { BridgeReply, ChannelFailures, SendRequest } from './channel.ts'

/** The client's own update: what is known, a check, the installation. Takes no token. */
export const UPDATE_CHANNEL = 'vyr:update'

export interface UpdateFacet {
  status(): Promise<BridgeReply<unknown>>
  check(): Promise<BridgeReply<unknown>>
  install(): Promise<BridgeReply<unknown>>
}

export function updateFacet(send: SendRequest): UpdateFacet {
  const ask = (action: string) => send({ action }) as Promise<BridgeReply<unknown>>
  return {
    status: () => ask('status'),
    check: () => ask('check'),
    install: () => ask('install'),
  }
}

export const UPDATE_FAILURES: ChannelFailures = {
  sender: { code: 'UPDATE_FORBIDDEN', message: '此页面不能操作客户端更新' },
  request: { code: 'UPDATE_INVALID', message: '更新操作无效' },
  general: { code: 'UPDATE_FAILED', message: '更新操作未完成，请重试' },
}

export const UPDATE_ACTIONS = ['status', 'check', 'install'] as const
export const UPDATE_KEYS = ['action']
