import { isRecord } from '#bridge/shapes.ts'
import { parseUserRecord, type UserRecord } from '../contracts/accounts/user-record.ts'
import { desktopBridge } from './bridge.ts'
import { isDesktopMode, persistRuntimeMode, type RuntimeMode } from './runtime-mode.ts'

/**
 * The sign-in, kept in the browser's local storage: it survives reloads, and all tabs share it.
 * Whatever is bound to a token stops on the reset event, which always comes before the token changes.
 */

const KEYS = {
  token: 'vyr_token',
  user: 'vyr_user',
  operator: 'vyr_operator',
  deviceId: 'vyr_desktop_device_id',
} as const

/** API keys that older consoles kept in the browser. This one only moves them to the account. */
const LEGACY_KEYS = { article: 'vyr_article_key', monitor: 'vyr_monitor_key' } as const
type LegacyKey = keyof typeof LEGACY_KEYS

const RESET = 'vyr-session-reset'
const UPDATED = 'vyr-session-updated'

/** `storage` means that another tab has changed the stored session, or cleared the whole storage. */
export type SessionChange = 'reset' | 'updated' | 'storage'

/** Returns the function that stops listening. */
export function onSessionChange(listen: (why: SessionChange) => void): () => void {
  const listening = new AbortController()
  const { signal } = listening
  window.addEventListener(RESET, () => listen('reset'), { signal })
  window.addEventListener(UPDATED, () => listen('updated'), { signal })
  const onOtherTab = ({ key }: StorageEvent) => {
    // Others write drafts there, at each letter.
    if (key === null || key === KEYS.token || key === KEYS.user) listen('storage')
  }
  window.addEventListener('storage', onOtherTab, { signal })
  return () => listening.abort()
}

export function getSessionToken(): string | undefined {
  return localStorage.getItem(KEYS.token) || undefined
}

export function getSessionUser(): UserRecord | undefined {
  return parseUserRecord(readJson(KEYS.user))
}

/** The token of the client who is signed in; empty for every other role. */
export function clientToken(): string {
  return getSessionUser()?.role === 'client' ? (getSessionToken() ?? '') : ''
}

export function setSession(token: string, user: UserRecord): void {
  if (getSessionUser()?.id !== user.id) removeLegacyKeys()
  setSessionToken(token)
  storeSessionUser(user)
}

export function setSessionToken(token: string): void {
  if (getSessionToken() !== token) resetSession()
  localStorage.setItem(KEYS.token, token)
}

export function storeSessionUser(user: UserRecord): void {
  localStorage.setItem(KEYS.user, JSON.stringify(user))
  window.dispatchEvent(new Event(UPDATED))
}

/** Signs out. An impersonating operator stays stashed until the next sign-in. */
export function clearSession(): void {
  resetSession()
  localStorage.removeItem(KEYS.token)
  localStorage.removeItem(KEYS.user)
  removeLegacyKeys()
  window.dispatchEvent(new Event(UPDATED))
}

/** Ends what is bound to the current token, here and in the host. The token itself stays stored. */
export function resetSession(): void {
  window.dispatchEvent(new Event(RESET))
  const bridge = desktopBridge()
  if (!bridge) return
  for (const facet of [
    'diagnostics',
    'auth',
    'publishing',
    'monitor',
    'monitorTraining',
  ] as const) {
    // A host that can't detach has nothing attached or is going away itself.
    bridge[facet]?.detach().catch(() => {})
  }
}

/** The administrator's own session while acting as another account. */
export interface OperatorSession {
  token: string
  user: UserRecord
  runtime: RuntimeMode['mode']
}

/** Acting on from an impersonated account keeps the first operator. */
export function stashOperatorSession(token: string, user: UserRecord): void {
  if (readOperatorSession()) return
  const operator: OperatorSession = { token, user, runtime: isDesktopMode() ? 'desktop' : 'web' }
  localStorage.setItem(KEYS.operator, JSON.stringify(operator))
}

export function readOperatorSession(): OperatorSession | undefined {
  const stash = readJson(KEYS.operator)
  if (!isRecord(stash) || typeof stash.token !== 'string' || stash.token === '') return undefined
  const user = parseUserRecord(stash.user)
  if (!user) return undefined
  return { token: stash.token, user, runtime: stash.runtime === 'desktop' ? 'desktop' : 'web' }
}

export function dropOperatorSession(): void {
  localStorage.removeItem(KEYS.operator)
}

/** Ends an impersonation. Gives the operator who is signed in again, if there was one. */
export function restoreOperatorSession(): UserRecord | undefined {
  const operator = readOperatorSession()
  if (!operator) return undefined
  setSession(operator.token, operator.user)
  persistRuntimeMode(operator.runtime)
  dropOperatorSession()
  return operator.user
}

/** Names this browser to the service when it signs in as a desktop client. Made on first use. */
export function desktopDeviceId(): string {
  const stored = localStorage.getItem(KEYS.deviceId)
  if (stored) return stored
  // Browsers offer random UUIDs only on secure origins.
  const id = crypto.randomUUID?.() ?? `device-${Date.now()}`
  localStorage.setItem(KEYS.deviceId, id)
  return id
}

export function readLegacyKey(kind: LegacyKey): string {
  return localStorage.getItem(LEGACY_KEYS[kind]) ?? ''
}

/** Leaves a key alone that is no longer the one the caller dealt with. */
export function dropLegacyKey(kind: LegacyKey, value: string): void {
  if (readLegacyKey(kind) === value) localStorage.removeItem(LEGACY_KEYS[kind])
}

function removeLegacyKeys(): void {
  for (const key of Object.values(LEGACY_KEYS)) localStorage.removeItem(key)
}

/** Nothing when the entry is missing or unreadable. */
function readJson(key: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null')
  } catch {
    return undefined
  }
}
