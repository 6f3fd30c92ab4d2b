import { isRecord } from '#bridge/shapes.ts'
import { isFailureCode } from '../diagnostics/events/failure-code.ts'
import { isEngineFailure } from '../engines/engine-failure.ts'

/** What a record may keep of a failure: a bounded code and a fixed text, never an exception's words. */

export type DiagnosticSink = (event: Record<string, unknown>) => void

export function codeOf(error: unknown, fallback = ''): string {
  return isRecord(error) && isFailureCode(error.code) ? error.code : fallback
}

export function messageOf(error: unknown, fallback: string): string {
  return isEngineFailure(error) ? error.message : fallback
}

/** Diagnostics never affect the work that they tell of. */
export function tell(sink: DiagnosticSink, event: Record<string, unknown>): void {
  try {
    sink(event)
  } catch {
    // There is nobody left to tell.
  }
}
