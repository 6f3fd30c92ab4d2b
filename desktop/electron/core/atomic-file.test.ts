import { execFileSync } from 'node:child_process'
import { readdir, readFile, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { readBounded, writeAtomic } from './atomic-file.ts'
import { temporaryFolder } from './testing.ts'

let folder: string
beforeEach(() => {
  folder = temporaryFolder()
})

test('a guard that refuses leaves the old file and nothing else', async () => {
  const path = join(folder, 'record.bin')
  await writeAtomic(path, 'old')
  const refuse = (): never => {
    throw new Error('overtaken')
  }
  await expect(writeAtomic(path, 'new', { guard: refuse })).rejects.toThrow('overtaken')
  expect(await readFile(path, 'utf8')).toBe('old')
  expect(await readdir(folder)).toEqual(['record.bin'])
})

test('a missing file reads as null; a link and a file over the limit are refused', async () => {
  const path = join(folder, 'record.bin')
  expect(await readBounded(path, 10)).toBeNull()
  await writeFile(path, '0123456789')
  expect(String(await readBounded(path, 10))).toBe('0123456789')
  await expect(readBounded(path, 9)).rejects.toThrow('larger than 9 bytes')
  await symlink(path, join(folder, 'link'))
  await expect(readBounded(join(folder, 'link'), 10)).rejects.toThrow('ELOOP')
})

test.skipIf(process.platform === 'win32')('a pipe is refused, not waited for', async () => {
  const path = join(folder, 'record.bin')
  execFileSync('mkfifo', [path])
  await expect(readBounded(path, 10)).rejects.toThrow('no regular file')
})
