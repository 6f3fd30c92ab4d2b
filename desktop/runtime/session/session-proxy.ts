import type * as Electron from 'electron'

/**
 * Which proxy a session would use. The browser of this runtime has none, and its requests go out directly all
 * the same: this is for the host's own clients, which ask for it.
 */
export class SessionProxy {
  private rules: Electron.ProxyConfig = {}

  set(rules: Electron.ProxyConfig): void {
    if (rules.pacScript || rules.mode === 'pac_script' || rules.mode === 'auto_detect') {
      throw new Error('This runtime runs no proxy scripts')
    }
    this.rules = rules
  }

  /** Like "PROXY 10.0.0.1:8080". */
  resolve(address: string): string {
    const { proxyRules = '', proxyBypassRules = '', mode } = this.rules
    const { hostname } = new URL(address)
    const isLocal = /^(?:(?:.+\.)?localhost|127\..+|\[::1\])$/u.test(hostname)
    const isBypassed = isLocal && !proxyBypassRules.includes('<-loopback>')
    if (!proxyRules || mode === 'direct' || isBypassed) return 'DIRECT'
    return proxyRules.split(',').map(describe).join(';')
  }
}

const KINDS: Record<string, string> = { http: 'PROXY', https: 'HTTPS', socks5: 'SOCKS5' }

function describe(rule: string): string {
  const [, scheme = 'http', place = rule] = /^(\w+):\/\/(.*)$/u.exec(rule.trim()) ?? []
  if (scheme === 'direct') return 'DIRECT'
  return `${KINDS[scheme] ?? 'PROXY'} ${place}`
}
