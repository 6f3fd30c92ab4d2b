import { isPlainObject, ownValue } from '../shared/plain-data.ts'
import { flagsAndCounts, knownReason, type StepRow } from '../shared/step-row.ts'
import {
  PENDING_DETAILS,
  READER_REASONS,
  STAGE_LABELS,
  STEP_LABELS,
  STEP_REASONS,
  TERMINAL_REASONS,
  TERMINAL_STEP,
  TRACE_COUNTS,
  TRACE_FLAGS,
} from './form-vocabulary.ts'

const MAX_LINES = 120

interface TraceRow extends StepRow {
  readonly pendingDetail?: string
  readonly preparationStage?: string
  readonly readerReason?: string
}

/** Tells where a note's preparation stands, in fixed words: no text, address or key passes it. */
interface XiaohongshuFormReporter {
  /** Never throws. */
  report: (row: unknown) => void
  /** For the end of a failure's message; empty when nothing was reported. */
  describe: () => string
  /** The last step and the end, as far as they exist. */
  snapshot: () => StepRow[]
}

export function createXiaohongshuFormReporter(
  log: (line: string) => void = console.log,
): XiaohongshuFormReporter {
  let step: TraceRow | undefined
  let end: TraceRow | undefined
  let printed = 0
  // Polled commands alternate, so each is compared with its own last row.
  const lastTexts = new Map<string, string>()

  function print(row: TraceRow): void {
    const text = JSON.stringify(row)
    const isNew = lastTexts.get(row.command) !== text
    lastTexts.set(row.command, text)
    // The last line is kept free for the end.
    if (!isNew || printed >= (row === end ? MAX_LINES : MAX_LINES - 1)) return
    printed += 1
    log(`[VYR_XHS_FORM] ${text}`)
  }

  function report(value: unknown): void {
    try {
      const row = end ? undefined : filterRow(value)
      if (!row) return
      if (row.command === TERMINAL_STEP) end = { ...row, ...(step && asPrevious(step)) }
      else step = row
      print(end ?? row)
    } catch {
      // Diagnostics never change the course of a run.
    }
  }

  return Object.freeze({
    report,
    describe() {
      const parts = [...(step ? describeStep(step) : []), ...(end ? describeEnd(end) : [])]
      return parts.length > 0 ? `（${parts.join('；')}）` : ''
    },
    snapshot: () => [step, end].flatMap((row) => (row ? [{ ...row }] : [])),
  })
}

/** A stored trace, filtered again as if it were reported now. */
export function safeXiaohongshuFormTrace(value: unknown): StepRow[] {
  if (!Array.isArray(value) || value.length > 2) return []
  const reporter = createXiaohongshuFormReporter(() => {})
  for (const row of value) reporter.report(row)
  return reporter.snapshot()
}

export function isXiaohongshuLayoutReaderReason(value: unknown): value is string {
  return typeof value === 'string' && READER_REASONS.has(value)
}

function filterRow(value: unknown): TraceRow | undefined {
  const command = ownValue(value, 'command')
  if (!isPlainObject(value) || !isKeyOf(STEP_LABELS, command)) return undefined
  const isEnd = command === TERMINAL_STEP
  const given = ownValue(value, 'reason')
  const reason =
    given === undefined ? undefined : knownReason(given, isEnd ? TERMINAL_REASONS : STEP_REASONS)
  const pendingDetail = ownValue(value, 'pendingDetail')
  const preparationStage = ownValue(value, 'preparationStage')
  const readerReason = ownValue(value, 'readerReason')
  const kept = flagsAndCounts(value, { flags: TRACE_FLAGS, counts: TRACE_COUNTS, maxCount: 100 })
  const isPending = reason === 'controls-pending' && PENDING_DETAILS.has(pendingDetail)
  const wasUnread =
    command === 'layout-compare' && kept.matches === false && reason === 'layout-unavailable'
  return {
    command,
    ...(reason && { reason }),
    ...(isPending && { pendingDetail: String(pendingDetail) }),
    ...(isEnd && isKeyOf(STAGE_LABELS, preparationStage) && { preparationStage }),
    ...kept,
    ...(wasUnread && isXiaohongshuLayoutReaderReason(readerReason) && { readerReason }),
  }
}

function asPrevious(step: TraceRow): Record<string, string> {
  const { command, reason, pendingDetail, readerReason } = step
  return {
    previousCommand: command,
    previousStatus: statusOf(step),
    ...(reason && { previousReason: reason }),
    ...(pendingDetail && { previousPendingDetail: pendingDetail }),
    ...(readerReason && { previousReaderReason: readerReason }),
  }
}

function statusOf(row: TraceRow): string {
  if (row.reason) return row.reason
  if (row.alreadySet) return 'already-set'
  if (row.written) return 'written'
  if (row.clicked) return 'clicked'
  if (row.nextStarted) return 'next-started'
  if (row.matches) return 'matched'
  if (row.finalUiVerified) return 'final-ui-verified'
  if (row.ready) return 'ready'
  if (row.installed && row.bindingMatches && row.allowPublish === false) {
    return 'blocking-final-form'
  }
  if (row.clicked === false) return 'not-clicked'
  if (row.written === false) return 'not-written'
  return row.matches === false ? 'mismatch' : 'unconfirmed'
}

function describeStep(row: TraceRow): string[] {
  return [
    `核对步骤：${STEP_LABELS[row.command]}；状态：${statusOf(row)}`,
    ...(row.pendingDetail ? [`细节：${row.pendingDetail}`] : []),
    ...(row.readerReason ? [`读回原因：${row.readerReason}`] : []),
  ]
}

function describeEnd(row: TraceRow): string[] {
  const label = STAGE_LABELS[row.preparationStage ?? ''] ?? STEP_LABELS[TERMINAL_STEP]
  return [`准备终态：${label}；状态：${statusOf(row)}`]
}

function isKeyOf(table: object, key: unknown): key is string {
  return typeof key === 'string' && Object.hasOwn(table, key)
}
