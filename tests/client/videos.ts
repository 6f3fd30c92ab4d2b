import { truncateSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { UploadProgress, VideoUploadReply } from '../../bridge/video-upload-channel.ts'
import type { DemoService } from '../../service/app.ts'
import { prepareVideoUpload } from '../../service/families/media/video-uploads.ts'
import type { Client } from './client.ts'

// Too large to cross the bridge as bytes: the host must have found its path.
export const VIDEO_BYTES = 65 * 1024 * 1024

/** Writes a video, and has the service prepare its upload. */
export function announceVideo({ store }: DemoService, folder: string) {
  const path = join(folder, 'video.mp4')
  writeFileSync(path, '')
  truncateSync(path, VIDEO_BYTES)
  const owner = [...store.accounts.values()].find(({ username }) => username === 'client')!
  const video = { ownerId: owner.id, contentType: 'video/mp4', bytes: VIDEO_BYTES } as const
  return {
    path,
    session: prepareVideoUpload(store, { ...video, filename: 'video.mp4', title: '宣传片' }),
  }
}

const NEW_INPUT = `window.chooser = Object.assign(document.createElement('input'), { type: 'file' })`

/** Chooses a file in the console's page and uploads it through the bridge, as the console does. */
export async function uploadVideo(
  client: Client,
  path: string,
  session: object,
): Promise<{ reply: VideoUploadReply; progress: UploadProgress[] }> {
  await chooseFile(client, path, NEW_INPUT)
  return client.page(`(async () => {
    const progress = []
    const reply = await vyrDesktop.videos.upload(
      'the-one-upload',
      localStorage.getItem('vyr_token'),
      ${JSON.stringify(session)},
      chooser.files[0],
      (event) => progress.push(event),
    )
    return { reply, progress }
  })()`)
}

/** `input` is an expression of the console's page that gives a file input. */
export async function chooseFile(client: Client, path: string, input: string): Promise<void> {
  const [consoleWindow] = await client.windows()
  await client.evaluate(
    async ({ BrowserWindow }, choice) => {
      const tools = BrowserWindow.fromId(choice.id)!.webContents.debugger
      if (!tools.isAttached()) tools.attach()
      const { result } = (await tools.sendCommand('Runtime.evaluate', {
        expression: choice.input,
      })) as { result: { objectId: string } }
      const { objectId } = result
      await tools.sendCommand('DOM.setFileInputFiles', { objectId, files: [choice.path] })
    },
    { id: consoleWindow!.id, path, input },
  )
}
