/*
 * Runs the monitor pack store against the demo service: packs are published there, the store
 * refreshes, and the tests look at what it then resolves, restores or reports. Each test gets its
 * own folder, service and store from setUp, so nothing published in one is seen by another. The
 * boolean that publish returns is the store's verdict on the refresh, true for accepted packs and
 * false for refused ones.
 */
import { expect, onTestFinished, test } from 'vitest'
import { createDemoService } from '../../../../service/app.ts'
import {
  PACK_KEY_IDS,
  publishPacks,
  type Pack,
} from '../../../../service/families/desktop/script-packs.ts'
import { temporaryFolder } from '../../core/testing.ts'
import { BUILTIN_MONITOR_FUNCTIONS } from './builtin-functions.ts'
import { BUILTIN_MONITOR_RUNTIME } from './builtin-runtime.ts'
import { MonitorPackStore } from './monitor-pack-store.ts'
import { builtinMonitorScripts, monitorScriptBinding } from './monitor-scripts.ts'

const RUNTIME = BUILTIN_MONITOR_RUNTIME.qwen
const IDENTITY = { platformKey: 'qwen', contract: 1, sequence: 2 }

/**
 * The changes go into the content only, and the identity around it stays that of qwen. This lets a
 * case carry content that contradicts what is announced for it, such as another platformKey.
 */
function pack(changes: object = {}): Pack {
  const origin = { sourceRevision: 'a'.repeat(40), createdAt: '2026-10-18T08:00:00Z' }
  return {
    ...IDENTITY,
    content: { ...origin, functions: BUILTIN_MONITOR_FUNCTIONS, runtime: RUNTIME, ...changes },
  }
}

async function setUp({ trustsService = true } = {}) {
  const root = temporaryFolder()
  const service = createDemoService()
  const keyId = PACK_KEY_IDS['monitor-packs']
  // Undefined makes the store's constructor fall back on its default key table.
  const keys = trustsService ? { [keyId]: await service.store.signer.publicKey(keyId) } : undefined
  const network = { fetch: service.fetch }
  const store = new MonitorPackStore({
    root,
    apiBase: 'https://a.example',
    // Looks up network.fetch at each request, so a test can replace it after the store was built.
    fetch: (url, init) => network.fetch(url, init),
    keys,
  })
  // The work still pending is awaited after disposal, so that none of it outlives the test.
  onTestFinished(async () => {
    store.dispose()
    await store.pending
  })
  const publish = async (...packs: Pack[]) => {
    await publishPacks(service.store, 'monitor-packs', packs)
    return store.refresh()
  }
  return { store, network, publish }
}

test('the built-in functions make a valid pack, which a run keeps after its withdrawal', async () => {
  const { store, publish } = await setUp()
  expect(await publish(pack())).toBe(true)
  const bound = await store.resolveForTask('qwen')
  expect(bound).toMatchObject({
    source: 'pack',
    runtime: RUNTIME,
    functions: { pageProbe: { source: BUILTIN_MONITOR_FUNCTIONS.pageProbe } },
  })

  // Withdraws the pack: sequence 3 follows the pack's 2 and sends qwen back to the built-in
  // scripts.
  await publish({ ...IDENTITY, sequence: 3, useBuiltin: true })
  expect(await store.resolveForTask('qwen')).toEqual(builtinMonitorScripts('qwen', 3))
  // A binding taken before the withdrawal still leads to the pack, though new tasks already get
  // the built-in scripts.
  expect(await store.restore(monitorScriptBinding(bound))).toEqual(bound)
})

// Each case breaks one rule of a pack that would otherwise pass. A pollMs of 199 is one below the
// least allowed, an empty send list is one selector short, and two equal packs both claim qwen
// with contract 1.
test.each([
  [
    'a missing function',
    [pack({ functions: { ...BUILTIN_MONITOR_FUNCTIONS, submitQuestion: undefined } })],
  ],
  ['a pack of another kind', [pack({ kind: 'publishing' })]],
  ['a pack of another engine', [pack({ platformKey: 'doubao' })]],
  [
    'a start page on a login host',
    [pack({ runtime: { ...RUNTIME, url: 'https://login.qianwen.com/' } })],
  ],
  ['an unknown setting', [pack({ runtime: { ...RUNTIME, extra: 1 } })]],
  [
    'too quick a poll',
    [pack({ runtime: { ...RUNTIME, timing: { ...RUNTIME.timing, pollMs: 199 } } })],
  ],
  [
    'an empty list of selectors',
    [pack({ runtime: { ...RUNTIME, selectors: { ...RUNTIME.selectors, send: [] } } })],
  ],
  ['one engine twice', [pack(), pack()]],
])('%s is refused', async (_case, packs) => {
  expect(await (await setUp()).publish(...packs)).toBe(false)
})

test("the key table that ships doesn't trust the stand-in's key", async () => {
  expect(await (await setUp({ trustsService: false })).publish(pack())).toBe(false)
})

test('health is reported only while the service announces monitor packs', async () => {
  const { store, network, publish } = await setUp()
  expect(await store.reportedHealth()).toBeUndefined()
  await publish(pack())
  expect(await store.reportedHealth()).toMatchObject({ lastRefreshStatus: 'ok' })
  // This envelope names neither channel nor protocol, so the next refresh takes the announcement
  // back.
  network.fetch = async () => Response.json({ manifest: null })
  await store.refresh()
  expect(await store.reportedHealth()).toBeUndefined()
})
