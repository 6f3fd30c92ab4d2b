import { isText } from '#bridge/shapes.ts'

/** A scheme, and with it a host, a port and a single slash at most. */
const ORIGIN =
  /^([A-Za-z][A-Za-z0-9+.-]{0,31}:)(?:\/\/(\[[0-9A-Fa-f:]+\]|[A-Za-z0-9.-]{1,253})(:\d{1,5})?\/?)?$/u

/** Where a refused page would have led, or undefined for a text that tells anything else. */
export function safeBlockedOrigin(raw: unknown): string | undefined {
  const [, scheme, host, port = ''] = (isText(raw, 1, 300) && ORIGIN.exec(raw)) || []
  if (!scheme || (host && host.length > 253) || Number(port.slice(1)) > 65_535) return undefined
  return scheme.toLowerCase() + (host ? `//${host.toLowerCase()}${port}` : '')
}
