import { toPage } from './scheme.ts'
import { wildcard } from '../wildcard.ts'

const PATTERN = /^(\*|[a-z][a-z\d+.-]*):\/\/(\*|(?:\*\.)?[^/*:]+)?(?::(\d+|\*))?(\/.*)$/iu

/** An address pattern of a request filter, such as `*://*.example.com/api/*`. */
export class UrlPattern {
  /** The same for the browser's own filter. It may match more, never less. */
  readonly forBrowser: string

  private readonly scheme: RegExp
  private readonly host: RegExp
  private readonly port: string | undefined
  private readonly path: RegExp

  constructor(pattern: string) {
    const parts = PATTERN.exec(pattern === '<all_urls>' ? '*://*/*' : pattern)
    if (!parts) throw new TypeError(`Invalid url pattern ${pattern}`)
    const [, scheme = '*', host = '*', port, path = '/*'] = parts
    this.scheme = pattern === '<all_urls>' ? /^/u : scheme === '*' ? /^https?$/iu : wildcard(scheme)
    this.host = host.startsWith('*.') ? wildcard(`*${host.slice(1)}`) : wildcard(host)
    this.port = port === '*' ? undefined : port
    this.path = wildcard(path)
    this.forBrowser = toPage(
      `${scheme === '*' ? 'http*' : scheme}://${host.replace('*.', '*')}*${path}`,
    ).replaceAll('?', String.raw`\?`)
  }

  test({ protocol, hostname, port, pathname, search }: URL): boolean {
    // The pattern for a domain and all below it matches the domain itself too.
    const host = this.host.test(hostname) || this.host.test(`.${hostname}`)
    const defaultPort = protocol === 'https:' ? '443' : '80'
    return (
      host &&
      this.scheme.test(protocol.slice(0, -1)) &&
      (this.port === undefined || this.port === (port || defaultPort)) &&
      this.path.test(pathname + search)
    )
  }
}
