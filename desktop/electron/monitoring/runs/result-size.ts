import type { Observation } from '../../engines/answers/observation.ts'
import { MAX_RECORD_BYTES } from '../monitor-store.ts'
import type { RunRecord } from './run-record.ts'

/** For the store's envelope and for what a record gains later: messages, checkpoints, bindings. */
const RESERVE_BYTES = 256 * 1024

/**
 * A record comes to hold its results twice, once more in the receipt. Where that wouldn't fit in the
 * store, the processes of the largest rows are cut: they are optional, the answers are not.
 */
export function fitResults(record: RunRecord): void {
  const roomBytes = (MAX_RECORD_BYTES - RESERVE_BYTES - sizeOf({ ...record, results: [] })) / 2
  const rows = record.results.map((row) => ({ row, bytes: sizeOf(row) }))
  while (rows.reduce((sum, { bytes }) => sum + bytes, 0) > roomBytes) {
    const [largest] = rows.filter(({ row }) => row.process).toSorted((a, b) => b.bytes - a.bytes)
    if (!largest) return
    shorten(largest.row)
    largest.bytes = sizeOf(largest.row)
  }
}

function shorten(row: Observation): void {
  const { process } = row
  if (!process) return
  const { text } = process.thinking
  const { steps } = process.search
  if (text) {
    // The cut must not leave half a character.
    const half = text.slice(0, text.length / 2).replace(/\p{Surrogate}$/u, '')
    process.thinking = { state: 'partial', text: half }
  }
  if (steps.length > 0)
    process.search = { state: 'partial', steps: steps.slice(0, steps.length / 2) }
  if (!text && steps.length === 0) delete row.process
}

function sizeOf(value: object): number {
  return Buffer.byteLength(JSON.stringify(value))
}
