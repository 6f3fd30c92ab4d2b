import { verify } from 'node:crypto'
import { readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDemoService, type DemoService } from '../../../service/app.ts'
import { publishPacks, type Pack } from '../../../service/families/desktop/script-packs.ts'
import { signIn } from '../../../service/testing.ts'
import type { HttpFetch } from '../core/http.ts'
import { temporaryFolder } from '../core/testing.ts'
import type { LinkedLogin } from '../link/connection-info.ts'
import { atomicPackWrite } from './pack-archive.ts'
import type { PackManifest, PackStorePolicy } from './page-pack.ts'
import { decodePackBase64, PACK_MAX_BYTES, packHash } from './page-pack-codec.ts'
import { SignedPagePackStore, type SignedPagePackStoreOptions } from './signed-page-pack-store.ts'

interface Contents {
  script: string
}

const KEY_ID = 'publishing-20261013'
const MANIFEST = 'GET /api/desktop/publishing-packs/v2/manifest'
const PACK = 'GET /api/desktop/publishing-packs/v2/packs/:sha256'

/** Scripts for two platforms, each a single text. */
const policy: PackStorePolicy<Contents> = {
  endpoint: 'publishing-packs',
  contracts: { zhihu: 3, sohu: 4 },
  acceptsBoundContract: (platformKey, contract) => platformKey === 'zhihu' && contract === 3,
  verifyManifest(envelope, keys) {
    const { manifest, signature } = envelope as Record<string, unknown>
    const bytes = decodePackBase64(manifest, 65_536)
    if (!verify(null, bytes, keys[KEY_ID]!, decodePackBase64(signature, 64))) throw new Error()
    return { manifest: JSON.parse(bytes.toString()) as PackManifest }
  },
  validatePack: (bytes, item) => policy.readPackContents(bytes, item),
  readPackContents(bytes, { sha256 }) {
    if (packHash(bytes) !== sha256) throw new Error('damaged')
    return { script: (JSON.parse(bytes.toString()) as Contents).script }
  },
  builtin: (platformKey, sequence = 0) => ({
    platformKey,
    contract: policy.contracts[platformKey]!,
    source: 'builtin',
    sequence,
    script: 'built in',
  }),
  binding: ({ platformKey, contract, sequence, ...source }) =>
    source.source === 'pack'
      ? {
          platformKey,
          contract,
          sequence,
          source: 'pack',
          sha256: source.sha256,
          proof: source.proof,
        }
      : { platformKey, contract, sequence, source: 'builtin' },
}

let root: string
let service: DemoService
let session: LinkedLogin
/** The logins that the service was asked with. */
let tokens: (string | undefined)[]
const stores: SignedPagePackStore<Contents>[] = []

beforeEach(async () => {
  root = temporaryFolder()
  service = createDemoService()
  session = await newLogin()
  tokens = []
})
afterEach(async () => {
  for (const store of stores.splice(0)) {
    store.dispose()
    await store.pending
  }
})

async function newLogin(): Promise<LinkedLogin> {
  const { user, token } = await signIn(service, 'client')
  return { ownerId: user.id, token }
}

const fetch: HttpFetch = (url, init) => {
  tokens.push(new Headers(init?.headers).get('authorization')?.replace('Bearer ', ''))
  return service.fetch(url, init)
}

/** The store as it is soon after a start of the client: with what lies in the folder. */
async function open(options: Partial<SignedPagePackStoreOptions<Contents>> = {}) {
  const store = new SignedPagePackStore<Contents>({
    root,
    apiBase: 'https://service.example/',
    keys: { [KEY_ID]: await service.store.signer.publicKey(KEY_ID) },
    policy,
    getSession: () => session,
    fetch,
    ...options,
  })
  stores.push(store)
  await store.health()
  return store
}

const pack = (sequence: number, script: string, contract = 3): Pack => ({
  platformKey: 'zhihu',
  contract,
  sequence,
  content: { script, createdAt: '2026-10-13T08:00:00+08:00' },
})
const publish = (...packs: Pack[]) => publishPacks(service.store, 'publishing-packs', packs)
const scriptOf = async (store: SignedPagePackStore<Contents>) =>
  (await store.resolveForTask('zhihu', { waitMs: 0 })).script

test('a task gets the published scripts and finds them again after newer ones and a restart', async () => {
  await publish(pack(1, 'first'), pack(9, 'for older clients', 2))
  const store = await open()
  expect(await store.refresh()).toBe(true)
  const bound = await store.resolveForTask('zhihu')
  expect(bound).toMatchObject({ source: 'pack', sequence: 1, script: 'first' })
  expect(tokens).toEqual(Array(3).fill(session.token))

  await publish({ platformKey: 'zhihu', contract: 3, sequence: 2, useBuiltin: true })
  await store.refresh()
  const later = await open({ fetch: () => Promise.reject(new Error('no network')) })
  expect(await later.resolveForTask('zhihu')).toMatchObject({ source: 'builtin', sequence: 2 })
  expect(await later.restore(bound)).toEqual(bound)
  await expect(later.restore({ ...bound, sequence: 2 })).rejects.toThrow('任务脚本证明不符')
  await expect(later.restore({ ...bound, contract: 2 })).rejects.toThrow('任务脚本版本无效')
})

test('health tells what is in force', async () => {
  await publish(pack(1, 'first'))
  const store = await open()
  await store.refresh()
  const { sha256 } = (await store.resolveForTask('zhihu')) as unknown as { sha256: string }
  expect(await store.health()).toEqual({
    enabled: true,
    blocked: false,
    lastRefreshAt: expect.any(String),
    lastRefreshStatus: 'ok',
    packs: [
      {
        platformKey: 'zhihu',
        contract: 3,
        source: 'pack',
        sequence: 1,
        sha256,
        createdAt: '2026-10-13T00:00:00.000Z',
      },
      { platformKey: 'sohu', contract: 4, source: 'builtin', sequence: 0 },
    ],
  })
})

test.each<[string, () => unknown, string]>([
  ['an older pack', () => publish(pack(4, 'older')), 'failed'],
  ['another pack under the same number', () => publish(pack(5, 'other')), 'failed'],
  ['the same pack, signed anew', () => publish(pack(5, 'current')), 'ok'],
  ['nothing', () => service.store.packManifests.clear(), 'no-manifest'],
  [
    'a list that somebody else signed',
    async () => {
      await publish(pack(6, 'forged'))
      const envelope = service.store.packManifests.get('publishing-packs')!
      envelope.signature = await service.store.signer.sign('another-key', 'list')
    },
    'failed',
  ],
  [
    'a pack that changed on its way',
    async () => {
      await publish(pack(6, 'changed'))
      service.faults.add(PACK, { kind: 'garbled' })
    },
    'failed',
  ],
])('the scripts in force stay when the service offers %s', async (_what, change, status) => {
  await publish(pack(5, 'current'))
  const store = await open()
  await store.refresh()
  await change()
  expect(await store.refresh()).toBe(status === 'ok')
  expect((await store.health()).lastRefreshStatus).toBe(status)
  expect(await scriptOf(store)).toBe('current')
  expect(await scriptOf(await open())).toBe('current')
})

test('a service that never answers is given up, and the scripts in force stay', async () => {
  await publish(pack(1, 'first'))
  await (await open()).refresh()
  const store = await open({ requestTimeoutMs: 20 })
  service.faults.add(MANIFEST, { kind: 'silent' }, 2)
  expect(await store.refresh()).toBe(false)
  expect(await scriptOf(store)).toBe('first')
})

test('a client that dies between two writes starts with what was in force, and can go on', async () => {
  await publish(pack(1, 'first'))
  await (await open()).refresh()
  await publish(pack(2, 'second'))
  const dying = await open({
    write: (path, ...rest) =>
      path.endsWith('state.json')
        ? Promise.reject(new Error('killed'))
        : atomicPackWrite(path, ...rest),
  })
  expect(await dying.refresh()).toBe(false)
  expect(await scriptOf(dying)).toBe('first')
  const next = await open()
  expect(await scriptOf(next)).toBe('first')
  await next.refresh()
  expect(await scriptOf(next)).toBe('second')
})

test('a task whose pack has grown beyond the limit hears so', async () => {
  await publish(pack(1, 'first'))
  const store = await open()
  await store.refresh()
  const binding = await store.resolveForTask('zhihu', { waitMs: 0 })
  await store.pending
  const [packFile] = await readdir(join(root, 'packs'))
  await writeFile(join(root, 'packs', packFile!), Buffer.alloc(PACK_MAX_BYTES + 1))
  await expect((await open()).restore(binding)).rejects.toThrow('发布脚本包文件过大')
})

test('a damaged pack is not used, and fetched again', async () => {
  await publish(pack(1, 'first'))
  await (await open()).refresh()
  const [packFile] = await readdir(join(root, 'packs'))
  await writeFile(join(root, 'packs', packFile!), 'damaged')
  const offline = await open({ fetch: () => Promise.reject(new Error('no network')) })
  expect(await scriptOf(offline)).toBe('built in')
  const mended = await open()
  await mended.refresh()
  expect(await scriptOf(mended)).toBe('first')
})

test.each<[string, () => Promise<void>]>([
  [
    'whose proof is missing',
    async () => {
      const [proof] = await readdir(join(root, 'proofs'))
      await rm(join(root, 'proofs', proof!))
    },
  ],
  [
    'that says other things than its proof',
    async () => {
      const path = join(root, 'state.json')
      const state = await readFile(path, 'utf8')
      await writeFile(path, state.replace('"sequence":2', '"sequence":1'))
    },
  ],
])('state %s blocks the store, so that no older pack can come back', async (_what, damage) => {
  await publish(pack(2, 'second'))
  await (await open()).refresh()
  await damage()
  const store = await open()
  expect(await store.refresh()).toBe(false)
  expect(await store.health()).toMatchObject({ blocked: true, lastRefreshStatus: 'cache-blocked' })
  expect(await scriptOf(store)).toBe('built in')
})

test('what was downloaded for one login is not kept under the next', async () => {
  await publish(pack(1, 'first'))
  const next = await newLogin()
  let current = session
  const store = await open({ getSession: () => current })
  service.faults.add(PACK, { kind: 'silent' })
  const interrupted = store.refresh()
  await vi.waitFor(() => expect(tokens).toHaveLength(2))
  current = next
  const changed = store.sessionChanged()
  expect(await interrupted).toBe(false)
  expect(await readdir(root)).toEqual([])
  await changed
  expect(tokens.slice(2)).toEqual([next.token, next.token])
  expect(await scriptOf(store)).toBe('first')
})

test('a login that changes right before a write keeps the file from being replaced', async () => {
  await publish(pack(1, 'first'))
  let current = session
  const store = await open({
    getSession: () => current,
    write(...file) {
      current = { ...session }
      return atomicPackWrite(...file)
    },
  })
  expect(await store.refresh()).toBe(false)
  expect(await readdir(join(root, 'packs'))).toEqual([])
})

test('a store without a key keeps to the built-in scripts', async () => {
  await publish(pack(1, 'first'))
  const store = await open({ keys: {} })
  store.start()
  expect(await store.resolveForTask('zhihu')).toMatchObject({ source: 'builtin', sequence: 0 })
  expect(tokens).toEqual([])
  await expect(store.resolveForTask('constructor')).rejects.toThrow('网页引擎或平台无效')
})
