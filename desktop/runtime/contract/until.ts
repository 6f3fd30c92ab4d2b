import assert from 'node:assert/strict'
import { setTimeout } from 'node:timers/promises'

/** Only ends a test that has failed; a busy machine stays well below it. */
const LIMIT_MS = 30_000

/** Waits for what the runtime tells no event about. */
export async function until(isTrue: () => boolean | Promise<boolean>): Promise<void> {
  for (let waited = 0; !(await isTrue()); waited += 20) {
    assert.ok(waited < LIMIT_MS, `it did not happen: ${String(isTrue)}`)
    await setTimeout(20)
  }
}
