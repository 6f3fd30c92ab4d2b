import type { OnErrorOccurredListenerDetails, WebContents, WebRequest } from 'electron'
import type { PlatformKey } from '#bridge/platforms.ts'
import { isWhole } from '#bridge/shapes.ts'
import { parseSecureAddress } from '../../../core/outside-address.ts'
import { BAIJIAHAO, ZHIHU } from '../../../core/settings/platforms.ts'
import {
  RESOURCE_FAILURES,
  RESOURCE_TYPES,
  SCRIPT_ERRORS,
} from '../../../diagnostics/events/diagnostic-words.ts'
import { publishingPageKind, type PublishingPageKind } from './page-kind.ts'

const MAX_COUNT = 256

/** Whether an answer with this status says only that the next one may be better. */
export const isOverloaded = (status: number): boolean => status === 429 || status >= 500

const ERROR_LINE = /^(?:Uncaught(?: \(in promise\))? )?(\w+)(?::|$)/u

/** Requests by which a login page signs in, where their status tells why a login fails. */
const LOGIN_REQUESTS: Partial<Record<PlatformKey, { host: string; below: string; path: RegExp }>> =
  {
    zhihu: {
      host: ZHIHU.creatorHost,
      below: '/api/',
      path: /^\/api\/v\d+\/(?:oauth\/sign_in$|account\/|login\/)/u,
    },
    baijiahao: { host: BAIJIAHAO.accountHosts[0], below: '/', path: /^\//u },
  }

export type ResourceFailureListener = (request: OnErrorOccurredListenerDetails) => void

type ObservationSnapshot = {
  pageKind: PublishingPageKind
  navigationCount: number
  loginReturns: number
  loginRequestCount: number
  lastLoginHttpStatus?: number
  resourceFailureCount?: number
  resourceType?: string
  networkCode?: string
  scriptErrorCount?: number
  scriptErrorName?: string
}

/** What a window went through in its life, in counts and fixed words: never an address or a text. */
export class PublishingPageObservation {
  private readonly platform: PlatformKey
  private readonly seen: ObservationSnapshot = {
    pageKind: 'other',
    navigationCount: 0,
    loginReturns: 0,
    loginRequestCount: 0,
  }

  constructor(platform: PlatformKey) {
    this.platform = platform
  }

  navigated(address: string): void {
    const kind = publishingPageKind(this.platform, address)
    if (kind === this.seen.pageKind) return
    this.seen.pageKind = kind
    this.count('navigationCount')
    if (kind === 'login') this.count('loginReturns')
  }

  completed({ url, statusCode }: { url: string; statusCode: number }): void {
    const known = LOGIN_REQUESTS[this.platform]
    const asked = parseSecureAddress(url)
    const isLogin = known && asked?.hostname === known.host && known.path.test(asked.pathname)
    if (!isLogin || !isWhole(statusCode, 100, 599)) return
    this.seen.lastLoginHttpStatus = statusCode
    this.count('loginRequestCount')
  }

  failedResource({ resourceType, error }: { resourceType: string; error: string }): void {
    const networkCode = error.replace(/^net::/u, '')
    if (!RESOURCE_TYPES.includes(resourceType) || !RESOURCE_FAILURES.includes(networkCode)) return
    Object.assign(this.seen, { resourceType, networkCode })
    this.count('resourceFailureCount')
  }

  scriptError(message: string): void {
    const name = ERROR_LINE.exec(message)?.[1]
    if (!name || !SCRIPT_ERRORS.includes(name)) return
    this.seen.scriptErrorName = name
    this.count('scriptErrorCount')
  }

  snapshot(): ObservationSnapshot {
    return { ...this.seen }
  }

  private count(
    counter: Extract<keyof ObservationSnapshot, `${string}Count` | 'loginReturns'>,
  ): void {
    this.seen[counter] = Math.min((this.seen[counter] ?? 0) + 1, MAX_COUNT)
  }
}

/**
 * Watches a page for as long as it lives. It takes the session's hooks for answered, failed and
 * completed requests, of which there is one each: whoever else wants to hear of failures joins the listeners.
 */
export function observePage(
  platform: PlatformKey,
  page: WebContents,
  requests: WebRequest,
  listeners: ReadonlySet<ResourceFailureListener> = new Set(),
): PublishingPageObservation {
  const observation = new PublishingPageObservation(platform)
  page.on('did-navigate', (_event, address) => observation.navigated(address))
  page.on('did-navigate-in-page', (_event, address, isMainFrame) => {
    if (isMainFrame) observation.navigated(address)
  })
  page.on('console-message', ({ message }) => observation.scriptError(message))
  watchRequests(platform, requests, observation, listeners)
  return observation
}

/** Apart from the page: a session lives as long as the host, and with it all that its hooks can reach. */
function watchRequests(
  platform: PlatformKey,
  requests: WebRequest,
  observation: PublishingPageObservation,
  listeners: ReadonlySet<ResourceFailureListener>,
): void {
  const filter = { urls: ['https://*/*'] }
  const tell: ResourceFailureListener = (request) => {
    for (const listener of listeners) {
      try {
        listener(request)
      } catch {
        // The others must still hear of it.
      }
    }
  }
  requests.onErrorOccurred(filter, (request) => {
    observation.failedResource(request)
    tell(request)
  })
  // Browsers drop the rest of such an answer, and then name no reason.
  requests.onResponseStarted(filter, (request) => {
    if (!isOverloaded(request.statusCode)) return
    tell({ ...request, error: 'net::ERR_HTTP_RESPONSE_CODE_FAILURE' })
  })
  const login = LOGIN_REQUESTS[platform]
  if (!login) return
  const urls = [`https://${login.host}${login.below}*`]
  requests.onCompleted({ urls }, (request) => observation.completed(request))
}
