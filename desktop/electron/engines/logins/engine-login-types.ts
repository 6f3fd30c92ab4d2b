import type { EngineLoginSnapshot, EngineScriptsSnapshot } from '#bridge/monitor-snapshots.ts'
import type { EngineKey } from '#bridge/platforms.ts'
import type { PackBinding } from '../../packs/page-pack.ts'
import type { EngineState } from '../catalogue/engine-state.ts'
import type { MonitorEngineWindow } from '../window/engine-window-types.ts'

/** Who calls, as the channels tell it with every call. */
export interface EngineContext {
  ownerId: string
  scopeId: string
  /** Throws `SESSION_CHANGED` once the login scope has ended. */
  assertCurrent(): void
  request?(path: string, options: { method: 'POST'; body: object }): Promise<unknown>
}

/** The value of a record of the kind "engine". */
export interface SavedEngineLogin {
  state: EngineState
  savedAt: string
  /** When a question last succeeded with it; checks never move it. */
  lastSuccessAt?: string
  pageScripts?: EngineScriptsSnapshot
}

export interface EngineLoginStore {
  read(ownerId: string, kind: 'engine', engine: EngineKey): Promise<SavedEngineLogin | null>
  write(
    ownerId: string,
    kind: 'engine',
    engine: EngineKey,
    login: SavedEngineLogin,
  ): Promise<unknown>
  remove(ownerId: string, kind: 'engine', engine: EngineKey): Promise<void>
}

export type LoginVerdict = Pick<EngineLoginSnapshot, 'status' | 'message' | 'code'>

export interface CachedEngineState extends EngineLoginSnapshot {
  /** When the last check ended; empty when none has. */
  probeCheckedAt: string
}

export type AutoCheckAllowed = (context: EngineContext, engine: EngineKey) => boolean

/** The user's engine logins, as channels and runs see them. An unknown engine is `ENGINE_INVALID`. */
export interface EngineLogins {
  /** Without it nothing is checked automatically. */
  autoCheckAllowed: AutoCheckAllowed | undefined
  readonly autoCheck: { busy(): boolean }
  readonly store: EngineLoginStore
  /** All five, and has those checked in the background that are saved but not yet looked at. */
  list(context: EngineContext): Promise<EngineLoginSnapshot[]>
  /** Opens the login window or, with `check`, tests the saved login. */
  start(
    context: EngineContext,
    engine: unknown,
    options?: { check?: boolean },
  ): Promise<EngineLoginSnapshot>
  /** Looks at the login window once, and closes it if the user is signed in. */
  confirm(context: EngineContext, engine: unknown): Promise<EngineLoginSnapshot>
  clear(context: EngineContext, engine: unknown): Promise<EngineLoginSnapshot>
  /** What this login scope knows already. Opens nothing. */
  cached(context: EngineContext, engine: unknown): CachedEngineState | undefined
  /** Rises with every `clear`. An execution reads it before it opens its window. */
  version(context: EngineContext, engine: unknown): number
  waitForCheck(context: EngineContext, engine: unknown): Promise<void>
  /** Keeps the login of a successful question, unless it was cleared since `version` was read. */
  saveExecution(
    context: EngineContext,
    engine: unknown,
    state: EngineState,
    version: number,
    scripts?: PackBinding,
  ): Promise<void>
  /** An execution was asked to sign in, so the last check counts no longer. */
  noteSignedOut(context: EngineContext, engine: EngineKey): void
  /** The login windows that are open and idle. */
  captureSources(
    context: EngineContext,
    wanted: readonly EngineKey[],
  ): { engine: EngineKey; window: MonitorEngineWindow }[]
  detach(scopeId: string): void
  dispose(): void
}
