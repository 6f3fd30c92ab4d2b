/** Header lists as the browser has them, and records as Electron's events want them. */

export type HeaderRecord = Record<string, string | string[]>

export interface HeaderEntry {
  name: string
  value: string
}

export function listHeaders(headers: HeaderRecord): HeaderEntry[] {
  return Object.entries(headers).flatMap(([name, values]) =>
    [values].flat().map((value) => ({ name, value })),
  )
}

export function groupHeaders(headers: readonly HeaderEntry[]): Record<string, string[]> {
  // A server may name a header like a member that every object has.
  const groups = new Map<string, string[]>()
  for (const { name, value } of headers) {
    const values = groups.get(name)
    if (values) values.push(value)
    else groups.set(name, [value])
  }
  return Object.fromEntries(groups)
}

export function joinHeaders(headers: HeaderRecord): Record<string, string> {
  return Object.fromEntries(
    Object.entries(headers).map(([name, values]) => [name, [values].flat().join(', ')]),
  )
}

/** Later ones replace earlier ones, in whatever letter case. */
export function mergeHeaders(...records: readonly HeaderRecord[]): HeaderRecord {
  const merged = new Map<string, [string, string | string[]]>()
  for (const [name, value] of records.flatMap((record) => Object.entries(record))) {
    merged.set(name.toLowerCase(), [name, value])
  }
  return Object.fromEntries(merged.values())
}

export function lowerCased(headers: readonly HeaderEntry[]): HeaderEntry[] {
  return headers.map(({ name, value }) => ({ name: name.toLowerCase(), value }))
}

/** Headers as `loadURL` takes them, one to a line. */
export function parseHeaderLines(text: string): Record<string, string> {
  const lines = text.matchAll(/^([^:\n]+):(.*)$/gmu)
  return Object.fromEntries(Array.from(lines, ([, name = '', value = '']) => [name, value.trim()]))
}
