/*
 * Runs the fault handler through several client lives that share one file of fault times, and
 * checks whether the last life ends in a restart or in giving up. The clock is a variable, so
 * minutes pass without waiting, and the report fails each time, which shows that the ending
 * doesn't depend on it.
 */
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { temporaryFolder } from '../core/testing.ts'
import { createFaultHandler } from './host-faults.ts'

beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}))

const MINUTE = 60_000

/** How each client ended that had faults at these minutes, one client after the other. */
async function endings(clients: number[][]): Promise<string[]> {
  const file = join(temporaryFolder(), 'faults.json')
  const ended: string[] = []
  for (const minutes of clients) {
    let now = 0
    const handle = createFaultHandler({
      file,
      report: () => Promise.reject(new Error('no service')),
      restart: () => ended.push('restarted'),
      giveUp: () => ended.push('gave up'),
      clock: () => now,
    })
    for (const minute of minutes) {
      now = minute * MINUTE
      handle(new Error('on purpose'))
    }
    // An ending is pushed only after the failed report has settled. The next client must wait for
    // it, or the endings could mix.
    await vi.waitFor(() => expect(ended).toHaveLength(clients.indexOf(minutes) + 1))
  }
  return ended
}

test.each([
  ['the third client that fails within ten minutes is the last', [[0], [5], [9]], 'gave up'],
  ['one that fails now and then always begins anew', [[0], [6], [12], [18]], 'restarted'],
  [
    'a fault that comes again before the client has ended is the same one',
    [[0, 0, 0]],
    'restarted',
  ],
  ['a clock that was set back holds nothing against the client', [[900], [901], [0]], 'restarted'],
])('%s', async (_behaviour, clients, last) => {
  // Three clients give two times 'restarted' here, and the ending named in the row follows.
  const before = clients.slice(1).map(() => 'restarted')
  expect(await endings(clients)).toEqual([...before, last])
})
