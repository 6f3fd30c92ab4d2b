import type { Step } from '../../../session/session-scope.ts'

export function slicesOf<T>(list: readonly T[], size: number): T[][] {
  const count = Math.ceil(list.length / size)
  return Array.from({ length: count }, (_, index) => list.slice(index * size, (index + 1) * size))
}

/** How long the page may go without looking at keys and clicks. */
const TURN_MS = 10
const ROWS_PER_SLICE = 250

/** Checks a list of many thousand rows without holding up the user. Ids must be distinct. */
export async function parseInTurns<Row extends { id: string }>(
  rows: readonly unknown[],
  parse: (slice: unknown[]) => Row[],
  duplicateMessage: string,
  step: Step,
): Promise<Row[]> {
  const parsed = new Map<string, Row>()
  let turnEnd = 0
  for (const slice of slicesOf(rows, ROWS_PER_SLICE)) {
    if (rows.length > ROWS_PER_SLICE && performance.now() > turnEnd) {
      await step(giveWay)
      turnEnd = performance.now() + TURN_MS
    }
    for (const row of parse(slice)) parsed.set(row.id, row)
  }
  if (parsed.size !== rows.length) throw new Error(duplicateMessage)
  return [...parsed.values()]
}

/** A message, since the timers of a window in the background fire once a second at most. */
function giveWay(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.addEventListener('message', () => {
      port1.close()
      resolve()
    })
    port1.start()
    port2.postMessage(null)
  })
}
