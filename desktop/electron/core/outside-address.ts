/**
 * The parsed address when it is one that outside windows show: https on its own port, without a user
 * name or password in it.
 */
export function parseSecureAddress(address: string): URL | undefined {
  if (!URL.canParse(address)) return undefined
  const url = new URL(address)
  const secure = url.protocol === 'https:' && !url.port && !url.username && !url.password
  return secure ? url : undefined
}

/** Whether a host is one of the domains or lies below one. */
export function isWithinDomains(host: string, domains: readonly string[]): boolean {
  return domains.some((domain) => host === domain || host.endsWith(`.${domain}`))
}
