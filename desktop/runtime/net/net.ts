import { lookup } from 'node:dns/promises'
import type * as Electron from 'electron'
import { mapHost } from './host-map.ts'
import { ClientRequestStandIn } from './net-request.ts'
import { netError } from './net-transport.ts'
import { session, sessionOf } from '../session/session.ts'

/** Requests of the host itself, sent by this process where the browser would send them. */
export const net = {
  request: (options: Electron.ClientRequestConstructorOptions | string) =>
    new ClientRequestStandIn(options, sessionOf(typeof options === 'string' ? {} : options)),
  fetch: (input: string | Request, init?: RequestInit) => session.defaultSession.fetch(input, init),
  resolveHost,
  isOnline: () => true,
  online: true,
}

/** Follows the resolver rules, but for those that name a port: a bare look-up has none. */
async function resolveHost(host: string): Promise<Electron.ResolvedHost> {
  const mapped = mapHost({ host, port: 0 })
  const found = mapped && (await lookup(mapped.host, { all: true }).catch(() => undefined))
  if (!found) throw netError('ERR_NAME_NOT_RESOLVED')
  return {
    endpoints: found.map(({ address, family }) => ({
      address,
      family: family === 6 ? 'ipv6' : 'ipv4',
    })),
  }
}
