import type { BridgeReply, ChannelFailures, SendRequest } from './channel.ts'

/** Binds, lists, checks and removes platform accounts and opens the platforms' own pages. */
export const PLATFORM_AUTH_CHANNEL = 'vyr:platform-auth'

type Reply = Promise<BridgeReply<unknown>>

export interface PlatformAuthFacet {
  openPublisher(token: string, rowId: string): Reply
  openQualification(token: string, rowId: string): Reply
  probeQualification(token: string, rowId: string): Reply
  openManager(token: string, args: unknown): Reply
  openDrafts(token: string, args: unknown): Reply
  current(token: string): Reply
  start(token: string, args: unknown): Reply
  replace(token: string, args: unknown): Reply
  status(token: string, operationId: string): Reply
  complete(token: string, operationId: string, accountName: string): Reply
  cancel(token: string, operationId: string): Reply
  list(token: string): Reply
  restore(token: string, accountId: string): Reply
  remove(token: string, rowId: string): Reply
  detach(): Reply
}

export function platformAuthFacet(send: SendRequest): PlatformAuthFacet {
  const ask = (action: (typeof PLATFORM_AUTH_ACTIONS)[number], token?: string, args?: unknown) =>
    send({ action, token, args }) as Reply
  return {
    openPublisher: (token, rowId) => ask('openPublisher', token, { rowId }),
    openQualification: (token, rowId) => ask('openQualification', token, { rowId }),
    probeQualification: (token, rowId) => ask('probeQualification', token, { rowId }),
    openManager: (token, args) => ask('openManager', token, args),
    openDrafts: (token, args) => ask('openDrafts', token, args),
    current: (token) => ask('current', token),
    start: (token, args) => ask('start', token, args),
    replace: (token, args) => ask('replace', token, args),
    status: (token, operationId) => ask('status', token, { operationId }),
    complete: (token, operationId, accountName) =>
      ask('complete', token, { operationId, accountName }),
    cancel: (token, operationId) => ask('cancel', token, { operationId }),
    list: (token) => ask('list', token),
    restore: (token, accountId) => ask('restore', token, { accountId }),
    remove: (token, rowId) => ask('remove', token, { rowId }),
    detach: () => ask('detach'),
  }
}

export const PLATFORM_AUTH_FAILURES: ChannelFailures = {
  sender: { code: 'UNTRUSTED_RENDERER', message: '此页面不能调用本机授权' },
  request: { code: 'INVALID_REQUEST', message: '本机请求格式无效' },
  general: { code: 'NATIVE_OPERATION_FAILED', message: '本机授权操作失败，请重试' },
}

export const PLATFORM_AUTH_ACTIONS = [
  'openPublisher',
  'openQualification',
  'probeQualification',
  'openManager',
  'openDrafts',
  'current',
  'start',
  'replace',
  'status',
  'complete',
  'cancel',
  'list',
  'restore',
  'remove',
  'detach',
] as const
export const PLATFORM_AUTH_KEYS = ['action', 'token', 'args']
