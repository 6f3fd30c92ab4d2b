import assert from 'node:assert/strict'
import { setTimeout } from 'node:timers/promises'

/** Waits for what the runtime tells no event about. */
export async function until(isTrue: () => boolean | Promise<boolean>): Promise<void> {
  for (let waited = 0; !(await isTrue()); waited += 20) {
    assert.ok(waited < 5_000, 'it did not happen')
    await setTimeout(20)
  }
}
