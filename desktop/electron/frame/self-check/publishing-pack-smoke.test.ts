import { ok } from 'node:assert'
import { expect, test } from 'vitest'
import { PLATFORM_KEYS } from '#bridge/platforms.ts'
import { createDemoService } from '../../../../service/app.ts'
import {
  PACK_KEY_IDS,
  publishPacks,
  type Pack,
} from '../../../../service/families/desktop/script-packs.ts'
import { temporaryFolder } from '../../core/testing.ts'
import { samplePack } from '../../publishing/scripts/testing.ts'
import { publishingPackSmoke } from './publishing-pack-smoke.ts'

const ALL = PLATFORM_KEYS.map((platformKey) => samplePack(platformKey))
const BUT_CSDN = ALL.filter(({ platformKey }) => platformKey !== 'csdn')

async function verify(packs: Pack[], { hasKey = true } = {}) {
  const userData = temporaryFolder()
  const { store, fetch } = createDemoService()
  await publishPacks(store, 'publishing-packs', packs)
  const keyId = PACK_KEY_IDS['publishing-packs']
  const keys = hasKey ? { [keyId]: await store.signer.publicKey(keyId) } : undefined
  return publishingPackSmoke(ok, { userData, apiBase: 'https://a.example', fetch, keys })
}

test('with a pack for every platform it answers their bindings', async () => {
  expect(await verify(ALL)).toMatchObject(
    PLATFORM_KEYS.map((platformKey) => ({ platformKey, source: 'pack', sequence: 1 })),
  )
})

test.each([
  ['no pack', BUT_CSDN],
  ['a pack without a command', [...BUT_CSDN, samplePack('csdn', 1, { functions: {} })]],
])('a platform with %s fails it', async (_what, packs) => {
  await expect(verify(packs)).rejects.toThrow('csdn resolves a signed production package')
})

test("packs that this build's key doesn't verify fail it", async () => {
  await expect(verify(ALL, { hasKey: false })).rejects.toThrow('verify and download')
})
