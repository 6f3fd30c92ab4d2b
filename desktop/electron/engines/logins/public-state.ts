import type { EngineLoginSnapshot } from '#bridge/monitor-snapshots.ts'
import type { EngineKey } from '#bridge/platforms.ts'
import { ENGINE_TARGETS } from '../catalogue/engine-catalogue.ts'
import type { EngineState } from '../catalogue/engine-state.ts'
import type { LoginVerdict, SavedEngineLogin } from './engine-login-types.ts'

export interface LoginFacts extends Partial<SavedEngineLogin> {
  checkedAt?: string
  hasWindow?: boolean
  /** Set exactly when the last check consulted the assistance. */
  aiVerdict?: string
}

/** Names each member itself, so that nothing of the login can slip into a reply. */
export function publicState(
  engine: EngineKey,
  { status, message, code }: LoginVerdict,
  facts: LoginFacts = {},
): EngineLoginSnapshot {
  const {
    savedAt = '',
    checkedAt = '',
    lastSuccessAt = '',
    hasWindow = false,
    state,
    aiVerdict,
    pageScripts,
  } = facts
  return {
    engine,
    status,
    message,
    code,
    savedAt,
    checkedAt,
    lastSuccessAt,
    authExpiresAt: earliestExpiry(engine, state),
    canFocus: hasWindow,
    canConfirm: hasWindow,
    ...(aiVerdict && { aiAssisted: true, aiVerdict }),
    ...(pageScripts && { pageScripts }),
  }
}

function earliestExpiry(engine: EngineKey, state: EngineState | undefined): string {
  const expiries = (state?.cookies ?? [])
    .filter(({ name }) => ENGINE_TARGETS[engine].cookies.includes(name))
    .flatMap(({ expirationDate = 0 }) => (expirationDate > 0 ? expirationDate : []))
  const earliest = new Date(Math.min(...expiries) * 1000)
  return Number.isNaN(earliest.getTime()) ? '' : earliest.toISOString()
}
