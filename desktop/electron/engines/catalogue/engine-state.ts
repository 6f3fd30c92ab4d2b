import type { EngineKey } from '#bridge/platforms.ts'
import { isRecord, isText } from '#bridge/shapes.ts'
import { engineFail } from '../engine-failure.ts'
import type { AuthenticationHints } from '../page-contract.ts'
import { isEnginePage, isOrigin } from './engine-catalogue.ts'
import { engineCookies, type EngineCookie } from './engine-cookies.ts'

/** The user's login of one engine. It is never part of a reply, a request to the service or a report. */
export interface EngineState {
  origin: string
  cookies: EngineCookie[]
  localStorage: Record<string, string>
  sessionStorage: Record<string, string>
}

const STORAGES = ['localStorage', 'sessionStorage'] as const
const MAX_ENTRIES = 500
const MAX_STATE_BYTES = 4 * 1024 * 1024

type Entry = [key: string, value: string]

/** A storage is taken whole or refused; only cookies are dropped one by one. */
export function engineState(engine: EngineKey, raw: unknown): EngineState {
  if (!isRecord(raw) || !isEnginePage(engine, raw.origin) || !isOrigin(raw.origin)) failInvalid()
  const state = {
    origin: raw.origin,
    cookies: engineCookies(engine, raw.cookies),
    localStorage: parseStorage(raw.localStorage),
    sessionStorage: parseStorage(raw.sessionStorage),
  }
  if (jsonBytes(state) > MAX_STATE_BYTES) engineFail('ENGINE_STATE_INVALID', '引擎登录存储过大')
  return state
}

/**
 * The state of a live page, which may hold far more than a login needs. Caches and histories give way
 * first; rather than lose a part of the login, the capture fails.
 */
export function captureEngineState(
  engine: EngineKey,
  raw: unknown,
  authentication?: AuthenticationHints,
): EngineState {
  if (!isRecord(raw)) failInvalid()
  const candidates = STORAGES.flatMap((storage) =>
    entriesOf(raw[storage]).map((entry) => ({
      storage,
      entry,
      isLogin: isAuthenticationKey(entry[0], authentication),
    })),
  ).toSorted((first, second) => Number(second.isLogin) - Number(first.isLogin))

  const base = { origin: raw.origin, cookies: engineCookies(engine, raw.cookies) }
  const kept = { localStorage: [] as Entry[], sessionStorage: [] as Entry[] }
  let bytes = jsonBytes({ ...base, localStorage: {}, sessionStorage: {} })
  for (const { storage, entry, isLogin } of candidates) {
    const total = bytes + jsonBytes(entry) + 1
    if (isEntry(entry) && kept[storage].length < MAX_ENTRIES && total <= MAX_STATE_BYTES) {
      kept[storage].push(entry)
      bytes = total
    } else if (isLogin) {
      engineFail('ENGINE_STATE_INVALID', 'AI 网页认证数据超出保存范围，请重新登录后重试')
    }
  }
  return engineState(engine, {
    ...base,
    localStorage: Object.fromEntries(kept.localStorage),
    sessionStorage: Object.fromEntries(kept.sessionStorage),
  })
}

/** Keys that sites also give to people who aren't signed in. */
export const GUEST_KEY = /guest|anonymous|csrf/iu

function isAuthenticationKey(key: string, hints: AuthenticationHints | undefined): boolean {
  if (GUEST_KEY.test(key)) return false
  return (
    hints?.storageKeys.includes(key) === true ||
    /token|auth|ticket|login|passport|cookie|(?:^|_)sid(?:_|$)/iu.test(key) ||
    (/session/iu.test(key) && !/cache|history|conversation/iu.test(key))
  )
}

function parseStorage(storage: unknown): Record<string, string> {
  const entries = entriesOf(storage)
  if (entries.length > MAX_ENTRIES || !entries.every(isEntry)) failInvalid()
  return Object.fromEntries(entries)
}

function entriesOf(storage: unknown): [string, unknown][] {
  return isRecord(storage) ? Object.entries(storage) : failInvalid()
}

function isEntry(entry: [string, unknown]): entry is Entry {
  return isText(entry[0], 1, 1024) && isText(entry[1], 0, 1_048_576)
}

function jsonBytes(value: unknown): number {
  return Buffer.byteLength(JSON.stringify(value))
}

function failInvalid(): never {
  engineFail('ENGINE_STATE_INVALID', '引擎登录存储无效')
}
