import { apiOrigin, hasLogin, isLoopbackHttp } from './service-origin.ts'

/** Where the console lives in the client. */
export const APP_ORIGIN = 'vyr://app'

/** Paths that the client forwards to the service instead of answering from the console's files. */
export const PROXY_PATH = /^\/(?:api|uploads|downloads|site)(?:\/|$)/u

const OUTSIDE_PATH = /^\/(?:uploads|downloads|site)(?:\/|$)/u

/** The address of the console's development server, in full. */
export function rendererDevUrl(raw: string): string {
  const url = new URL(raw)
  if (!isLoopbackHttp(url) || hasLogin(url)) {
    throw new Error('VYR_RENDERER_URL 仅支持控制台开发服务器的本机 HTTP 地址')
  }
  return url.href
}

/** The scheme isn't one that every parser knows, so scheme and host are compared, never the origin. */
export function isAppAddress(url: URL): boolean {
  return url.protocol === 'vyr:' && url.host === 'app' && !hasLogin(url)
}

/** The decoded path, or null when it tries to leave its folder. A malformed escape throws. */
export function rendererPath(pathname: string): string | null {
  const path = decodeURIComponent(pathname)
  const leaves = path.includes('\\') || path.includes('\0') || path.split('/').includes('..')
  return leaves ? null : path
}

/**
 * Whether an address shows a page of the console. Only such pages may call the host, and the main
 * window shows nothing else.
 */
export function isRendererNavigation(address: string, devUrl?: string): boolean {
  try {
    const url = new URL(address)
    const own = devUrl ? url.origin === new URL(devUrl).origin : isAppAddress(url)
    return (
      own &&
      !PROXY_PATH.test(decodeURIComponent(url.pathname)) &&
      !url.pathname.startsWith('/assets/')
    )
  } catch {
    return false
  }
}

/** The address that the system's browser may open for a link of the console, or null. */
export function externalLink(address: string, apiBase: string, devUrl?: string): string | null {
  let url: URL
  try {
    url = new URL(address)
  } catch {
    return null
  }
  if (isAppAddress(url) || (devUrl && url.origin === new URL(devUrl).origin)) {
    if (!OUTSIDE_PATH.test(url.pathname)) return null
    url = new URL(`${apiOrigin(apiBase)}${url.pathname}${url.search}${url.hash}`)
  }
  const web = url.protocol === 'https:' || url.protocol === 'http:'
  return web && !hasLogin(url) ? url.href : null
}
