import { commandLine } from '../app/command-line.ts'
import { wildcard } from '../wildcard.ts'

export interface Endpoint {
  host: string
  port: number
}

interface HostRule {
  pattern: RegExp
  /** Absent for hosts that keep their address, null for hosts that must not be found. */
  target?: { host: string; port?: number } | null
}

/**
 * Where a request of this process connects to, by the same `--host-resolver-rules` that the browser
 * follows. Null when the rules hide the host.
 */
export function mapHost(
  { host, port }: Endpoint,
  rules = commandLine.getSwitchValue('host-resolver-rules'),
): Endpoint | null {
  const rule = parseRules(rules).find(
    ({ pattern }) => pattern.test(host) || pattern.test(`${host}:${port}`),
  )
  if (rule?.target === null) return null
  if (rule?.target) return { host: rule.target.host, port: rule.target.port ?? port }
  // Browsers know without asking where these are; the system may not.
  return { host: host.endsWith('.localhost') ? '127.0.0.1' : host, port }
}

/** Exceptions first, wherever they stand; of all others the first that matches counts. */
function parseRules(text: string): HostRule[] {
  const exceptions: HostRule[] = []
  const mappings: HostRule[] = []
  for (const rule of text.split(',')) {
    const [action = '', hosts = '', target = ''] = rule.trim().split(/\s+/u)
    const pattern = wildcard(hosts)
    if (action.toUpperCase() === 'EXCLUDE') exceptions.push({ pattern })
    if (action.toUpperCase() === 'MAP') mappings.push({ pattern, target: parseTarget(target) })
  }
  return [...exceptions, ...mappings]
}

function parseTarget(target: string): HostRule['target'] {
  if (target.toUpperCase() === '~NOTFOUND') return null
  const [, host = target, port] = /^(.*):(\d+)$/u.exec(target) ?? []
  return { host: host.replace(/^\[(.*)\]$/u, '$1'), port: port ? Number(port) : undefined }
}
