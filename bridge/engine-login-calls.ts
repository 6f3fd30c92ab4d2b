import type { BridgeReply, SendRequest } from './channel.ts'
import type { EngineLoginSnapshot } from './monitor-snapshots.ts'
import type { EngineKey } from './platforms.ts'
import { oneOf } from './shapes.ts'

type EngineCall<Data> = (token: string, engine: string) => Promise<BridgeReply<Data>>

/** The logins of the AI engines, which monitoring and training offer alike. */
export interface EngineLoginCalls {
  engines(token: string): Promise<BridgeReply<EngineLoginSnapshot[]>>
  /** May answer null when it only brought forward a window that waits for a person. */
  login: EngineCall<EngineLoginSnapshot | null>
  confirm: EngineCall<EngineLoginSnapshot>
  check: EngineCall<EngineLoginSnapshot>
  clear: EngineCall<EngineLoginSnapshot>
}

export const isLoginAction = oneOf(['login', 'confirm', 'check', 'clear'])

export interface EngineLoginRequest {
  action: 'login' | 'confirm' | 'check' | 'clear'
  engine: EngineKey
}

/** Sends one action with its fields, and takes the host's word for what it answers. */
export function asker(send: SendRequest) {
  return <Data>(action: string, fields: Record<string, unknown> = {}) =>
    send({ action, ...fields }) as Promise<BridgeReply<Data>>
}

export function engineLoginCalls(send: SendRequest): EngineLoginCalls {
  const ask = asker(send)
  return {
    engines: (token) => ask('engines', { token }),
    login: (token, engine) => ask('login', { token, engine }),
    confirm: (token, engine) => ask('confirm', { token, engine }),
    check: (token, engine) => ask('check', { token, engine }),
    clear: (token, engine) => ask('clear', { token, engine }),
  }
}
