import { copyFile, readdir, readFile, rename, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { expect, test } from 'vitest'
import { keyring as encryption, temporaryFolder } from '../core/testing.ts'
import { sampleLogin } from '../engines/testing.ts'
import { MAX_RECORD_BYTES, MonitorStore } from './monitor-store.ts'

async function setUp() {
  const root = temporaryFolder()
  return { root, store: new MonitorStore({ root, encryption }) }
}

const failure = (code: string) => ({ code })

test('changes of a record keep their order, also between two stores, and a read sees them', async () => {
  const { root, store } = await setUp()
  expect(await store.read('u1', 'run', 'a')).toBeNull()
  expect(await readdir(root)).toEqual([])

  const other = new MonitorStore({ root, encryption })
  void store.write('u1', 'run', 'a', 'x'.repeat(1_000_000))
  void other.remove('u1', 'run', 'a')
  void other.write('u1', 'run', 'a', { lease: 'secret' })
  expect(await store.read('u1', 'run', 'a')).toEqual({ lease: 'secret' })
  const path = store.file('u1', 'run', 'a')
  expect(await readFile(path, 'latin1')).not.toContain('secret')
  expect((await stat(path)).mode & 0o777).toBe(0o600)
})

test("another owner's file is unreadable and stays", async () => {
  const { store } = await setUp()
  await Promise.all(['u1', 'u2'].map((owner) => store.write(owner, 'queue', 'a', owner)))
  const path = store.file('u2', 'queue', 'a')
  await copyFile(store.file('u1', 'queue', 'a'), path)
  await expect(store.read('u2', 'queue', 'a')).rejects.toMatchObject(
    failure('MONITOR_STORE_UNREADABLE'),
  )
  expect(await readFile(path)).toEqual(await readFile(store.file('u1', 'queue', 'a')))
})

test.each([
  ['MONITOR_STORE_INVALID', '../u1', 'run', 'a', 1],
  ['MONITOR_STORE_INVALID', 'u1', 'engine', 'other', 1],
  ['ENGINE_STATE_INVALID', 'u1', 'engine', 'qwen', { state: sampleLogin('doubao') }],
  ['MONITOR_STORE_TOO_LARGE', 'u1', 'run', 'a', '字'.repeat(MAX_RECORD_BYTES / 3)],
] as const)('%s: nothing is written for %s, %s, %s', async (code, owner, kind, id, value) => {
  const { root, store } = await setUp()
  await expect(store.write(owner, kind, id, value)).rejects.toMatchObject(failure(code))
  expect(await readdir(root)).toEqual([])
})

test('without real encryption a login is neither written nor read, but can be removed', async () => {
  const { root, store } = await setUp()
  await store.write('u1', 'engine', 'qwen', { state: sampleLogin('qwen') })
  const plain = new MonitorStore({
    root,
    encryption: { ...encryption, getSelectedStorageBackend: () => 'basic_text' },
  })
  await expect(plain.write('u1', 'run', 'a', 1)).rejects.toMatchObject(
    failure('ENCRYPTION_UNAVAILABLE'),
  )
  await expect(plain.read('u1', 'engine', 'qwen')).rejects.toMatchObject(
    failure('ENCRYPTION_UNAVAILABLE'),
  )
  await plain.remove('u1', 'engine', 'qwen')
  expect(await store.read('u1', 'engine', 'qwen')).toBeNull()
})

test('a file that is held is tried five times; then the old record stays, and nothing else', async () => {
  const { root } = await setUp()
  let refusals = 4
  const held = Object.assign(new Error('held'), { code: 'EBUSY' })
  const store = new MonitorStore({
    root,
    encryption,
    rename: (from, to) => ((refusals -= 1) >= 0 ? Promise.reject(held) : rename(from, to)),
  })
  await store.write('u1', 'run', 'a', 'old')
  refusals = 5
  await expect(store.write('u1', 'run', 'a', 'new')).rejects.toMatchObject(
    failure('MONITOR_STORE_WRITE_FAILED'),
  )
  expect(await store.read('u1', 'run', 'a')).toBe('old')
  expect(await readdir(dirname(store.file('u1', 'run', 'a')))).toHaveLength(1)
})
