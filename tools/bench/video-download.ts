import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { VIDEO_MAX_BYTES } from '../../bridge/video-upload-channel.ts'
import { bindAccount } from '../../tests/client/accounts.ts'
import { openGround } from '../../tests/client/ground.ts'
import { addTask, closePlatformWindows, Execution } from '../../tests/client/publishing.ts'
import { longestPause, watchMemory } from './host.ts'

/** What it costs the host to fetch the largest video for a Douyin task. */
export async function videoDownloadCosts() {
  const folder = mkdtempSync(join(tmpdir(), 'vyr-bench-'))
  const { client, service, sites, close } = await openGround({ TMPDIR: folder })
  try {
    const account = await bindAccount(client, 'douyin')
    // The run then ends before its upload, which is the browser's work.
    sites.platforms.douyin.content.opensOldDraft = true
    const download = async ({ id }: { id: string }) => {
      const { failure } = await (await Execution.start(client, { id })).ended()
      if (failure?.code !== 'DYC_DRAFT_NOT_EMPTY') throw new Error(`it ended with ${failure?.code}`)
    }
    // A first run loads what every run needs.
    await download(addTask(service, account, { video: {} }))
    await closePlatformWindows(client)

    const task = addTask(service, account, { video: { bytes: VIDEO_MAX_BYTES } })
    const growth = await watchMemory(client)
    const pauseMs = await longestPause(client, () => download(task))
    const grownBytes = await growth()
    await closePlatformWindows(client)
    await client.stop()
    const filesLeft = readdirSync(folder).filter((name) => name.startsWith('vyr-dyc-')).length
    return { pauseMs, grownBytes, filesLeft }
  } finally {
    await close()
    rmSync(folder, { recursive: true, force: true })
  }
}
