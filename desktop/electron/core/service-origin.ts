const DEVELOPMENT_SERVICE = 'http://127.0.0.1:8787'
const LOOPBACK_HOSTS = new Set(['127.0.0.1', 'localhost', '[::1]'])

/** The origin of a service address; refuses everything but HTTPS and this computer's own HTTP. */
export function apiOrigin(raw: string = DEVELOPMENT_SERVICE): string {
  const url = new URL(raw)
  const scheme = url.protocol === 'https:' || isLoopbackHttp(url)
  if (!scheme || hasLogin(url) || url.search || url.hash || url.pathname !== '/') {
    throw new Error('VYR_API 必须是 HTTPS 服务地址或本机 HTTP 地址，不含路径和凭证')
  }
  return url.origin
}

export function isLoopbackHttp(url: URL): boolean {
  return url.protocol === 'http:' && LOOPBACK_HOSTS.has(url.hostname)
}

export function hasLogin(url: URL): boolean {
  return url.username !== '' || url.password !== ''
}
