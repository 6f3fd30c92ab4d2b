import { expect, test } from './client/fixtures.ts'
import { announceVideo, uploadVideo, VIDEO_BYTES as BYTES } from './client/videos.ts'

test('a chosen video reaches the service, and the console hears how far it is', async ({
  service,
  signedIn,
  profile,
}) => {
  const { path, session } = announceVideo(service, profile)
  const { reply, progress } = await uploadVideo(signedIn, path, session)
  expect(reply).toEqual({ ok: true, status: 200 })
  expect(service.store.videoUploads.get(session.uploadId)?.state).toBe('received')
  expect([progress[0]?.loaded, progress.at(-1)]).toEqual([0, { loaded: BYTES, total: BYTES }])
})

test('loading the sign-in page ends an upload', async ({ service, signedIn, profile }) => {
  const { path, session } = announceVideo(service, profile)
  service.faults.add('PUT /api/videos/uploads/:id/content', { kind: 'silent' })
  // Its answer goes to a page that is gone by then.
  uploadVideo(signedIn, path, session).catch(() => {})
  await expect.poll(() => service.calls).toContain(`PUT ${session.upload.url}`)
  await signedIn.evaluate(({ BrowserWindow }) =>
    BrowserWindow.getAllWindows()[0]?.loadURL('vyr://app/login'),
  )
  // Were it still running, the same operation would be refused.
  expect((await uploadVideo(signedIn, path, session)).reply).toEqual({ ok: true, status: 200 })
})

test("a storage host that the client's windows can't find isn't looked up elsewhere", async ({
  service,
  signedIn,
  profile,
}) => {
  await signedIn.evaluate(() => {
    const lookups: string[] = []
    Object.assign(globalThis, { lookups })
    Object.assign(process.getBuiltinModule('node:dns'), {
      lookup(host: string, _options: unknown, answer: (error: Error) => void) {
        lookups.push(host)
        answer(new Error('nothing leaves a test'))
      },
    })
  })
  const { path, session } = announceVideo(service, profile)
  const url = 'https://videos.oss-cn-hangzhou.aliyuncs.com/a.mp4?Signature=s'
  const direct = { mode: 'oss-direct', upload: { ...session.upload, url } }
  const { reply } = await uploadVideo(signedIn, path, direct)
  expect(reply).toMatchObject({ code: 'UPLOAD_NETWORK_ERROR' })
  expect(await signedIn.evaluate(() => Reflect.get(globalThis, 'lookups') as unknown)).toEqual([])
})
