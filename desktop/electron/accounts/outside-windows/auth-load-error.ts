import { isRecord, isWhole } from '#bridge/shapes.ts'

/**
 * Why a login window shows nothing. An address or a free text could carry a login, so neither ever
 * becomes part of this.
 */
export type AuthLoadError =
  | { code?: undefined; errorCode?: number; netError?: string }
  | { code: 'AUTH_NAVIGATION_BLOCKED'; target?: NavigationTarget }

/** The part of a refused address that tells no more than where it leads. */
export interface NavigationTarget {
  scheme: string
  hostname: string
  port: string
}

/** The number and the name of a network failure, whatever else the error holds. */
export function safeAuthLoadErrorDetails(error: unknown): {
  networkCode?: string
  errorCode?: number
} {
  if (!isRecord(error)) return {}
  const networkCode = error.netError ?? error.code
  const errorCode = error.errorCode ?? error.errno
  return {
    ...(typeof networkCode === 'string' &&
      /^ERR_[A-Z0-9_]{1,64}$/u.test(networkCode) && { networkCode }),
    ...(isWhole(errorCode, -9999, -1) && { errorCode }),
  }
}

const ABORTED = -3

/** Whether another navigation took the place of the load. */
export function isAbortedLoad(error: unknown): boolean {
  const { networkCode, errorCode } = safeAuthLoadErrorDetails(error)
  return errorCode === ABORTED || networkCode === 'ERR_ABORTED'
}

export function navigationTarget(address: string): NavigationTarget | undefined {
  if (!URL.canParse(address)) return undefined
  const { protocol, hostname, port } = new URL(address)
  const safe =
    /^[a-z][a-z0-9+.-]{0,31}:$/u.test(protocol) && /^[A-Za-z0-9.[\]:-]{0,253}$/u.test(hostname)
  return safe ? { scheme: protocol, hostname, port } : undefined
}

/** Empty when nothing safe is known of the address. */
export function blockedNavigationOrigin(target: NavigationTarget | undefined): string {
  if (!target) return ''
  const { scheme, hostname, port } = target
  return scheme + (hostname && `//${hostname}`) + (port && `:${port}`)
}

export function blockedNavigationLabel(target: NavigationTarget | undefined): string {
  return label('AUTH_NAVIGATION_BLOCKED', blockedNavigationOrigin(target))
}

/** What users can report back to us when a window failed. */
export function failureLabel(stage: string, error: unknown): string {
  const { networkCode, errorCode } = safeAuthLoadErrorDetails(error)
  return label(stage, networkCode, errorCode)
}

function label(...parts: (string | number | undefined)[]): string {
  return `（${parts.filter(Boolean).join(' / ')}）`
}
