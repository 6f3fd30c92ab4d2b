import { UserFacingError } from '#bridge/user-facing-error.ts'
import type { AnswerProcess } from './page-contract.ts'
import type { MonitorScene } from './scenes/monitor-scene.ts'

/** A coded failure, with what an engine window could add to it. */
export interface EngineFailure extends UserFacingError {
  diagnostic?: MonitorScene
  /** What the engine had shown of its reasoning and search before it failed. */
  observationProcess?: AnswerProcess
}

/** The message is a fixed text: nothing that was read from a page may enter it. */
export function engineFail(code: string, message: string): never {
  throw new UserFacingError(code, message)
}

export function isEngineFailure(error: unknown): error is EngineFailure {
  return error instanceof UserFacingError
}

export function failIfCancelled(signal: AbortSignal | undefined): void {
  if (signal?.aborted) engineFail('MONITOR_CANCELLED', '监控已停止')
}
