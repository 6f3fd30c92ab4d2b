import { oneOf } from '#bridge/shapes.ts'
import type { PlatformAccountRecord } from '../../../../contracts/media/platform-account.ts'
import { asObject, recordOf, text, textOr, type Shape } from '../../../../contracts/readers.ts'

const ENTRY = { accountId: text(), state: oneOf(['clear', 'blocked']), at: text() }

type CacheEntry = Shape<typeof ENTRY> & { code: string }

/** What this computer's probes have found, by account row. The service learns only some of it. */
export type QualificationCache = Partial<Record<string, CacheEntry>>

const storageKey = (userId: string) => `vyr_platform_qualifications_v1:${userId}`

export function readQualificationCache(userId: string): QualificationCache {
  const cache: QualificationCache = {}
  try {
    const stored = asObject(JSON.parse(localStorage.getItem(storageKey(userId)) ?? '{}'))
    for (const [rowId, entry] of Object.entries(stored)) {
      if (!recordOf(ENTRY)(entry)) continue
      const { accountId, state, at } = entry
      cache[rowId] = { accountId, state, at, code: textOr(asObject(entry).code, '') }
    }
  } catch {
    // The service's verdicts stand alone then.
  }
  return cache
}

export function writeQualificationCache(
  userId: string,
  rowId: string,
  entry: CacheEntry,
): QualificationCache {
  const cache = { ...readQualificationCache(userId), [rowId]: entry }
  try {
    if (userId) localStorage.setItem(storageKey(userId), JSON.stringify(cache))
  } catch {
    // The verdict lasts for this visit only.
  }
  return cache
}

/** The newer verdict counts. One about the row's former account never does. */
export function applyCachedQualification(
  account: PlatformAccountRecord,
  cache: QualificationCache,
): PlatformAccountRecord {
  const entry = cache[account.id]
  if (entry?.accountId !== account.accountId) return account
  const known = Date.parse(account.qualificationAt)
  const wins =
    account.qualificationState === 'unknown' || Number.isNaN(known) || Date.parse(entry.at) >= known
  if (!wins) return account
  return {
    ...account,
    qualificationState: entry.state,
    qualificationCode: entry.state === 'blocked' ? entry.code : '',
    qualificationAt: entry.at,
  }
}
