import { readFile, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { temporaryFolder } from '../../core/testing.ts'
import { UpdateDownloadLog } from './download-log.ts'
import { UpdateFolder } from '../update-folder.ts'

const NOW = Date.parse('2026-11-01T08:00:00Z')
const release = {
  id: 'ab'.repeat(20),
  revision: 'ab'.repeat(20),
  version: '1.0.0',
  publishedAt: '2026-11-01T08:00:00Z',
  sha256: 'cd'.repeat(32),
  bytes: 1000,
  url: '/downloads/x',
}
const row = {
  id: '0b1f6a52-0c1d-4f1e-9a53-6b0c7d2e8f10',
  trigger: 'automatic',
  revision: release.revision,
  sha256: release.sha256,
  expectedBytes: 1000,
  startedAt: '2026-10-01T00:00:00.000Z',
  updatedAt: '2026-10-01T00:00:00.000Z',
  status: 'ready',
  cache: 'miss',
  cachedBytes: 0,
  reusedBytes: 0,
  downloadedBytes: 1000,
  requestCount: 1,
  httpStatus: 200,
  rangeOffset: 0,
  measurementComplete: true,
}

let root: string
let file: string
beforeEach(() => {
  root = temporaryFolder()
  file = join(root, 'download-history.json')
})

async function open(): Promise<UpdateDownloadLog> {
  const log = new UpdateDownloadLog({ folder: new UpdateFolder(root), clock: () => NOW })
  await log.ready
  return log
}
const stored = async () => JSON.parse(await readFile(file, 'utf8')) as object[]

test('an attempt that a crash cut off stays visibly uncertain', async () => {
  const first = await open()
  const record = await first.begin(release, { trigger: 'manual' })
  record.status = 'downloading'
  record.downloadedBytes = 500
  await first.checkpoint(record)

  const [found] = (await open()).snapshot()
  expect(found).toMatchObject({
    status: 'interrupted',
    downloadedBytes: 500,
    measurementComplete: false,
  })
  expect(await stored()).toEqual([found])
})

test('the oldest attempts make room', async () => {
  await writeFile(file, JSON.stringify(Array.from({ length: 1024 }, () => row)))
  const log = await open()
  const { id } = await log.begin(release, { trigger: 'automatic' })
  expect(log.rows).toHaveLength(1024)
  expect(log.snapshot()).toHaveLength(20)
  expect(log.snapshot()[0]?.id).toBe(id)
})

test.each<[string, unknown]>([
  ['no list', {}],
  ['too many rows', Array.from({ length: 1025 }, () => row)],
  ['an unknown member', [{ ...row, url: '/downloads/x' }]],
  ['an order without its command', [{ ...row, trigger: 'remote' }]],
  ['a command without an order', [{ ...row, commandId: row.id }]],
  ['two requests', [{ ...row, requestCount: 2 }]],
  ['more reused than there is', [{ ...row, reusedBytes: 1001 }]],
  ['a time without milliseconds', [{ ...row, startedAt: '2026-10-01T00:00:00Z' }]],
  ['a time of another zone', [{ ...row, updatedAt: '2026-10-01T00:00:00+08:00' }]],
])(
  'a file with %s stays as it is, and nothing is downloaded unrecorded',
  async (_what, content) => {
    const text = JSON.stringify(content)
    await writeFile(file, text)
    const log = await open()
    await expect(log.begin(release, { trigger: 'automatic' })).rejects.toThrow(
      'download-log-unavailable',
    )
    expect(await readFile(file, 'utf8')).toBe(text)
  },
)

test('a log that is a link is not read', async () => {
  await writeFile(join(root, 'other'), JSON.stringify([row]))
  await symlink(join(root, 'other'), file)
  expect((await open()).rows).toEqual([])
})
