import type * as Electron from 'electron'
import { ClientRequestStandIn } from './net-request.ts'
import { session, sessionOf } from './session.ts'

/** Requests of the host itself, sent by this process where the browser would send them. */
export const net = {
  request: (options: Electron.ClientRequestConstructorOptions | string) =>
    new ClientRequestStandIn(options, sessionOf(typeof options === 'string' ? {} : options)),
  fetch: (input: string | Request, init?: RequestInit) => session.defaultSession.fetch(input, init),
  isOnline: () => true,
  online: true,
}
