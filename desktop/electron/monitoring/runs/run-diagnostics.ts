import { oneOf } from '#bridge/shapes.ts'
import { diagnosticFailureCode } from '../../diagnostics/events/failure-code.ts'
import { isEngineFailure } from '../../engines/engine-failure.ts'
import { codeOf, tell, type DiagnosticSink } from '../failures.ts'
import type { RunRecord } from './run-record.ts'

/** No incidents, but they explain why an answer is missing. */
const isWorthTelling = oneOf([
  'ENGINE_LOGIN_REQUIRED',
  'ENGINE_VERIFICATION_REQUIRED',
  'ENGINE_PREVIOUS_SUBMISSION_UNCERTAIN',
])

type Subject = Pick<
  RunRecord,
  'jobId' | 'engine' | 'pendingDiagnosticRunId' | 'reportedPendingEngines'
> & { run?: { id: string } }

export function diagnose(
  sink: DiagnosticSink,
  error: unknown,
  stage: string,
  record: Subject,
): void {
  const ownCode = codeOf(error)
  const code = diagnosticFailureCode(error) ?? (isWorthTelling(ownCode) && ownCode)
  if (!code || (code === 'ENGINE_RECOVERY_PENDING' && !noteFirstPending(record))) return
  const { engine, jobId, run } = record
  const scene = isEngineFailure(error) ? error.diagnostic : undefined
  tell(sink, {
    code,
    stage,
    details: { ...scene, engine, jobId, runId: run?.id, observation: true },
  })
}

/** Recovery looks every minute; only its first miss for a run and an engine is news. */
function noteFirstPending(record: Subject): boolean {
  const { run, engine = '', pendingDiagnosticRunId, reportedPendingEngines = [] } = record
  if (!run) return true
  const reported = pendingDiagnosticRunId === run.id ? reportedPendingEngines : []
  if (reported.includes(engine)) return false
  record.pendingDiagnosticRunId = run.id
  record.reportedPendingEngines = [...reported, engine]
  return true
}
