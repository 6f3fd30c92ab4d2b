import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { bindAccount } from '../../tests/client/accounts.ts'
import { MINUTE } from '../../tests/client/clock.ts'
import { openGround } from '../../tests/client/ground.ts'
import { holdingsOf, type Holdings } from '../../tests/client/holdings.ts'
import { addTask, publish } from '../../tests/client/publishing.ts'

const FEW = 3
const MANY = 30

/** After a few articles with an image each, and after many. */
export async function holdingsAfterTasks(): Promise<{ few: Holdings; many: Holdings }> {
  const folder = mkdtempSync(join(tmpdir(), 'vyr-bench-'))
  const { client, service, clock, close } = await openGround({ TMPDIR: folder })
  try {
    const account = await bindAccount(client, 'zhihu')
    const afterMore = async (tasks: number): Promise<Holdings> => {
      for (let done = 0; done < tasks; done++) {
        await publish(client, addTask(service, account, { images: 1 }))
      }
      // The time limits of finished requests still hold their timers.
      await clock.advance(MINUTE)
      return holdingsOf(client, folder)
    }
    return { few: await afterMore(FEW), many: await afterMore(MANY - FEW) }
  } finally {
    await close()
    rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
  }
}
