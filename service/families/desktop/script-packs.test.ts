import { verify } from 'node:crypto'
import { expect, test } from 'vitest'
import { createDemoService } from '../../app.ts'
import { call, signIn } from '../../testing.ts'
import { PACK_KEY_IDS, publishPacks } from './script-packs.ts'

test('published packs are listed in a signed manifest and served by their digest', async () => {
  const service = createDemoService()
  const { token } = await signIn(service, 'client')
  const base = '/api/desktop/monitor-packs/v2'
  const empty = await call(service, 'GET', `${base}/manifest`, { token })
  expect(empty.body).toMatchObject({ manifest: null, channel: 'monitor-engines', protocol: 1 })

  const item = { platformKey: 'deepseek', contract: 1, sequence: 3 }
  const content = { functions: { pageProbe: 'function probe() {}' } }
  await publishPacks(service.store, 'monitor-packs', [{ ...item, content }])
  const { body } = await call(service, 'GET', `${base}/manifest`, { token })
  const manifest = Buffer.from(String(body.manifest), 'base64')
  const signature = Buffer.from(String(body.signature), 'base64')
  const key = await service.store.signer.publicKey(PACK_KEY_IDS['monitor-packs'])
  expect(verify(null, manifest, key, signature)).toBe(true)

  const [listed] = (JSON.parse(manifest.toString()) as { packs: { sha256: string }[] }).packs
  expect(listed).toMatchObject(item)
  const pack = await call(service, 'GET', `${base}/packs/${listed!.sha256}`, { token })
  expect(pack.body).toEqual({ schema: 1, kind: 'monitor-engines', ...item, ...content })
})
