import { truncateSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { VIDEO_MAX_BYTES } from '../../bridge/video-upload-channel.ts'
import { createDemoService } from '../../service/app.ts'
import { prepareVideoUpload } from '../../service/families/media/video-uploads.ts'
import { uploadVideo } from '../../tests/client/videos.ts'
import { longestPause, signIn, startClient, watchMemory } from './host.ts'

/** What the upload of the largest video costs the host. */
export async function videoUploadCosts(): Promise<{ pauseMs: number; grownBytes: number }> {
  const service = createDemoService()
  const { client, folder, end } = await startClient(service)
  try {
    const path = join(folder, 'video.mp4')
    writeFileSync(path, '')
    truncateSync(path, VIDEO_MAX_BYTES)

    await signIn(client)
    const owner = [...service.store.accounts.values()].find(({ username }) => username === 'client')
    const session = prepareVideoUpload(service.store, {
      ownerId: owner?.id ?? '',
      contentType: 'video/mp4',
      bytes: VIDEO_MAX_BYTES,
      filename: 'video.mp4',
      title: '宣传片',
    })
    const growth = await watchMemory(client)
    const pauseMs = await longestPause(client, async () => {
      const { reply } = await uploadVideo(client, path, session)
      if (!reply.ok) throw new Error(`the video did not arrive: ${reply.code}`)
    })
    const grownBytes = await growth()
    return { pauseMs, grownBytes }
  } finally {
    await end()
  }
}
