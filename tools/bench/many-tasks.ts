import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { bindAccount } from '../../tests/client/accounts.ts'
import type { Client } from '../../tests/client/client.ts'
import { MINUTE } from '../../tests/client/clock.ts'
import { openGround } from '../../tests/client/ground.ts'
import { addTask, publish } from '../../tests/client/publishing.ts'

const FEW = 3
const MANY = 30

/** What the host holds between two tasks. */
export interface Holdings {
  memoryKiB: number
  windows: number
  temporaryFiles: number
}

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
      return {
        memoryKiB: (await usedBytes(client)) / 1024,
        windows: (await client.windows()).length,
        temporaryFiles: temporaryFiles(folder, client.profile),
      }
    }
    return { few: await afterMore(FEW), many: await afterMore(MANY - FEW) }
  } finally {
    await close()
    rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
  }
}

function temporaryFiles(folder: string, profile: string): number {
  const journal = readdirSync(join(profile, 'publishing-journal'), { recursive: true })
  return readdirSync(folder).length + journal.filter((name) => name.includes('.tmp')).length
}

export function usedBytes(client: Client): Promise<number> {
  return client.evaluate(async () => {
    process.getBuiltinModule('node:v8').setFlagsFromString('--expose-gc')
    const collect = process.getBuiltinModule('node:vm').runInNewContext('gc') as () => void
    // What finalizers let go of is free only in a later round.
    for (let round = 0; round < 3; round++) {
      collect()
      await process.getBuiltinModule('node:timers/promises').setTimeout(100)
    }
    const { heapUsed, arrayBuffers } = process.memoryUsage()
    return heapUsed + arrayBuffers
  })
}
