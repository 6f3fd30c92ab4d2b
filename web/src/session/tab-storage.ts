/** What this tab has kept under a key. Nothing when it is missing, unreadable or fails the check. */
export function readTabRecord<T>(key: string, parse: (stored: unknown) => T): T | undefined {
  try {
    const stored = sessionStorage.getItem(key)
    return stored === null ? undefined : parse(JSON.parse(stored))
  } catch {
    return undefined
  }
}

/** Of a request that must not happen twice, where `writeTabRecord` says no. */
export const NOT_KEPT = '浏览器无法暂存本次操作，请求未发送，请检查存储设置后重试'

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
