import { samplePack } from '../desktop/electron/publishing/scripts/testing.ts'
import { publishPacks } from '../service/families/desktop/script-packs.ts'
import { expect, test } from './client/fixtures.ts'

test("a signed-in client asks for packs, and takes none that the vendor hasn't signed", async ({
  service,
  startSignedIn,
}) => {
  // The stand-in signs under the vendor's key id, with a key of its own.
  await publishPacks(service.store, 'publishing-packs', [samplePack('zhihu')])
  const client = await startSignedIn()
  const health = () =>
    client.page('vyrDesktop.updates.status().then(({ data }) => data.publishingScripts)')
  await expect.poll(health).toMatchObject({
    enabled: true,
    lastRefreshStatus: 'failed',
    packs: expect.arrayContaining([
      { platformKey: 'zhihu', contract: 3, source: 'builtin', sequence: 0 },
    ]),
  })
  expect(service.calls.filter((call) => call.includes('publishing-packs'))).toEqual([
    'GET /api/desktop/publishing-packs/v2/manifest',
  ])
})
