import { request as httpRequest, type ClientRequest, type RequestOptions } from 'node:http'
import { request as httpsRequest } from 'node:https'
import type { LookupFunction } from 'node:net'
import { net } from 'electron'

export type OpenRequest = (url: URL, options: RequestOptions) => ClientRequest

/**
 * The one request of the host that goes through Node: the browser's network stack either holds a
 * whole body in memory or sends it without the length that the storage has signed.
 */
export const openVideoRequest: OpenRequest = (url, options) => {
  const open = url.protocol === 'http:' ? httpRequest : httpsRequest
  return open(url, { ...options, agent: false, lookup: lookUpThroughBrowser })
}

/** So that a host which the client's windows can't reach isn't reached from here either. */
const lookUpThroughBrowser: LookupFunction = (host, { all }, answer) => {
  void net.resolveHost(host).then(
    ({ endpoints }) => {
      const addresses = endpoints.map(({ address, family }) => ({
        address,
        family: family === 'ipv6' ? 6 : 4,
      }))
      const [first] = addresses
      if (!first) answer(new Error('the host has no address'), [])
      else if (all) answer(null, addresses)
      else answer(null, first.address, first.family)
    },
    (error: Error) => answer(error, []),
  )
}
