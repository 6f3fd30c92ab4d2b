/** What this tab has kept under a key. Nothing when it is missing, unreadable or fails the check. */
export function readTabRecord<T>(key: string, parse: (stored: unknown) => T): T | undefined {
  try {
    const stored = sessionStorage.getItem(key)
    return stored === null ? undefined : parse(JSON.parse(stored))
  } catch {
    return undefined
  }
}

/** Keeps a record through reloads, or forgets it. Tells whether the browser did so. */
export function writeTabRecord(key: string, record: unknown): boolean {
  try {
    if (record === undefined) sessionStorage.removeItem(key)
    else sessionStorage.setItem(key, JSON.stringify(record))
    return true
  } catch {
    return false
  }
}
