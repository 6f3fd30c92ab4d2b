import { ensure } from '../../../contracts/readers.ts'
import { giveWay } from '../../../domain/time/give-way.ts'
import type { Step } from '../../../session/session-scope.ts'

export function slicesOf<T>(list: readonly T[], size: number): T[][] {
  const count = Math.ceil(list.length / size)
  return Array.from({ length: count }, (_, index) => list.slice(index * size, (index + 1) * size))
}

/** How long the page may go without looking at keys and clicks. */
const TURN_MS = 10
const ROWS_PER_SLICE = 250

/** Works through a list of many thousand rows without holding up the user. */
export async function mapInTurns<Row, Result>(
  rows: readonly Row[],
  mapSlice: (slice: Row[]) => Result[],
  step: Step,
): Promise<Result[]> {
  const results: Result[] = []
  let turnEnd = 0
  for (const slice of slicesOf(rows, ROWS_PER_SLICE)) {
    if (rows.length > ROWS_PER_SLICE && performance.now() > turnEnd) {
      await step(giveWay)
      turnEnd = performance.now() + TURN_MS
    }
    results.push(...mapSlice(slice))
  }
  return results
}

/** Checks a long list. Ids must be distinct. */
export async function parseInTurns<Row extends { id: string }>(
  rows: readonly unknown[],
  parse: (slice: unknown[]) => Row[],
  duplicateMessage: string,
  step: Step,
): Promise<Row[]> {
  const parsed = await mapInTurns(rows, parse, step)
  ensure(new Set(parsed.map(({ id }) => id)).size === parsed.length, duplicateMessage)
  return parsed
}
