/*
 * Follows packs from a demo service into the store and on to the tasks that run them. The store
 * gets the service's own fetch and public key, so signatures are really checked, and it keeps its
 * files in a temporary folder. Each test publishes packs, lets the store refresh, and then looks
 * at which scripts a task is given.
 */
import { expect, onTestFinished, test } from 'vitest'
import { createDemoService } from '../../../../service/app.ts'
import {
  PACK_KEY_IDS,
  publishPacks,
  type Pack,
} from '../../../../service/families/desktop/script-packs.ts'
import { temporaryFolder } from '../../core/testing.ts'
import { builtinPageScripts, pageScriptBinding } from './page-scripts.ts'
import { PublishingPackStore } from './publishing-pack-store.ts'
import { samplePack } from './testing.ts'

async function setUp() {
  const root = temporaryFolder()
  const service = createDemoService()
  const keyId = PACK_KEY_IDS['publishing-packs']
  const keys = { [keyId]: await service.store.signer.publicKey(keyId) }
  // Every call makes a new store over the same folder, which is how a test plays a restart.
  const open = () =>
    new PublishingPackStore({ root, apiBase: 'https://a.example', fetch: service.fetch, keys })
  const store = open()
  onTestFinished(async () => {
    store.dispose()
    await store.pending
  })
  /** Answers whether the store took the packs over. */
  const publish = async (...packs: Pack[]) => {
    await store.pending
    await publishPacks(service.store, 'publishing-packs', packs)
    return store.refresh()
  }
  return { service, store, open, publish }
}

test('a task keeps its pack over a withdrawal and a restart; new tasks get the built-in scripts', async () => {
  const { store, open, publish } = await setUp()
  await publish(samplePack('zhihu', 2))
  const bound = await store.resolveForTask('zhihu')
  expect(bound).toMatchObject({
    source: 'pack',
    sequence: 2,
    functions: { command: { source: 'function () { return 2 }' } },
  })

  // The withdrawal has a sequence of its own, 3, and the built-in scripts report it from then on.
  // The earlier task is restored from its binding alone, by a store that has just been opened.
  await publish({ platformKey: 'zhihu', contract: 3, sequence: 3, useBuiltin: true })
  expect(await store.resolveForTask('zhihu')).toEqual(builtinPageScripts('zhihu', 3))
  expect(await open().restore(pageScriptBinding(bound))).toEqual(bound)
  // The withdrawn pack is still signed, and must not come back for that.
  expect(await publish(samplePack('zhihu', 2))).toBe(false)
})

// The second pack is newer than the current one, so only its unknown slot can be what turns it
// away.
test.each([
  ['an older pack', samplePack('zhihu', 1)],
  ['a pack with a slot too many', samplePack('zhihu', 3, { functions: { submit: '() => 1' } })],
])('%s leaves the current one in force', async (_what, pack) => {
  const { store, publish } = await setUp()
  await publish(samplePack('zhihu', 2))
  expect(await publish(pack)).toBe(false)
  expect(await store.resolveForTask('zhihu')).toMatchObject({ source: 'pack', sequence: 2 })
})

test("packs under another's signature are never run", async () => {
  const { service, store } = await setUp()
  const forger = createDemoService().store
  await publishPacks(forger, 'publishing-packs', [samplePack('zhihu')])
  // Manifests and packs both move over. With the pack's file absent, the refresh could fail for
  // that reason and prove nothing about the signature.
  for (const [name, envelope] of forger.packManifests) {
    service.store.packManifests.set(name, envelope)
  }
  for (const [sha256, bytes] of forger.packs) service.store.packs.set(sha256, bytes)
  expect(await store.refresh()).toBe(false)
  expect(await store.resolveForTask('zhihu')).toEqual(builtinPageScripts('zhihu'))
})

test('only the current contract is adopted', async () => {
  const { store, publish } = await setUp()
  // The pack for contract 3 has the higher sequence, 9, and still loses to sequence 1 of contract
  // 4.
  await publish({ ...samplePack('sohu', 9), contract: 3 }, samplePack('sohu', 1))
  expect(await store.resolveForTask('sohu')).toMatchObject({ contract: 4, sequence: 1 })
  // A task bound to a pack may stay on Sohu's contract 3, but the built-in scripts exist only for
  // the current one.
  await expect(
    store.restore({ platformKey: 'sohu', contract: 3, source: 'builtin', sequence: 0 }),
  ).rejects.toThrow('任务脚本版本无效')
})
