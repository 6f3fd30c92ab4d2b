import { types } from 'node:util'
import { ownValue } from '../shared/plain-data.ts'
import { safeDiagnostics, safePublicState, safeResponseShape, UNAVAILABLE } from './report-parts.ts'

const STAGES = ['after-native', 'response', 'public', 'finish'] as const

export interface PublicationReporterOptions {
  readDiagnostics: () => unknown
  readResult: () => unknown
  emit?: (line: string) => unknown
}

/** True when a row was printed. It never throws. */
export type ReportPublication = (stage: (typeof STAGES)[number], publicState?: unknown) => boolean

/** Prints how a publication stands, once for each change within a stage. */
export function createXiaohongshuPublicationReporter({
  readDiagnostics,
  readResult,
  emit = console.log,
}: PublicationReporterOptions): ReportPublication {
  const printed = new Map<string, string>()
  const isUsable = [readDiagnostics, readResult, emit].every(
    (given) => typeof given === 'function' && !types.isProxy(given),
  )
  return (stage, publicState) => {
    if (!isUsable || !STAGES.includes(stage)) return false
    try {
      const snapshot = partsOf(readDiagnostics)
      const resultShape = partsOf(readResult)(shapeIn)
      const text = JSON.stringify({
        schema: 'xhs-publication-report/v1',
        stage,
        diagnostics: snapshot(safeDiagnostics),
        // A request that differed has no result, but the shape of its answer is still of interest.
        responseSchema: resultShape === UNAVAILABLE ? snapshot(shapeIn) : resultShape,
        public: safePublicState(publicState),
      })
      if (printed.get(stage) === text) return false
      printed.set(stage, text)
      absorb(emit(`[VYR_XHS_PUBLICATION] ${text}`))
      return true
    } catch {
      return false
    }
  }
}

/** Reads a source once, for any number of parts. */
function partsOf(read: () => unknown): (sanitize: (source: unknown) => object) => object {
  try {
    const source = absorb(read())
    return (sanitize) => sanitize(source)
  } catch {
    return () => ({ status: 'read-failed' })
  }
}

function shapeIn(source: unknown): object {
  return safeResponseShape(types.isPromise(source) ? source : ownValue(source, 'responseSchema'))
}

/** Nobody waits for a promise here, and its failure must not end the process. */
function absorb(value: unknown): unknown {
  if (types.isPromise(value)) value.catch(() => {})
  return value
}
