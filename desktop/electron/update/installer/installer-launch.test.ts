import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { mkdir, readdir, readFile, stat, writeFile } from 'node:fs/promises'
import { delimiter, join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { temporaryFolder } from '../../core/testing.ts'
import { installLinuxAppImageUpdate } from './appimage-update.ts'
import type { StartProcess } from './detached-process.ts'
import { installLinuxDebUpdate, launchDesktopUpdate } from './installer-launch.ts'

let folder: string
/** What happened, in order. */
let events: unknown[]
beforeEach(() => {
  folder = temporaryFolder()
  events = []
})

const start: StartProcess = async (program, args, options) => {
  events.push([program, args, ...(options ? [options] : [])])
}
const quit = () => events.push('quit')
const sha256 = createHash('sha256').update('package').digest('hex')
const linux = { platform: 'linux', sha256, start, quit } as const
const failingStart: StartProcess = async (program) => {
  throw new Error(`${program} is missing`)
}

test.each([
  [true, ['/S', '--updated', '--force-run']],
  [false, []],
])('Windows runs the installer itself (silent: %s)', async (silent, args) => {
  await launchDesktopUpdate('C:\\update.exe', { ...linux, platform: 'win32', silent })
  expect(events).toEqual([['C:\\update.exe', args, { hidden: silent }], 'quit'])
})

test.each([
  ['the signed package', 'package', [0, 'package']],
  ['nothing that has taken its place', 'other package', [1, undefined]],
])('an administrator installs %s', async (_what, present, result) => {
  const path = join(folder, "update '$(x)'.deb")
  await writeFile(path, 'package')
  await launchDesktopUpdate(path, { ...linux, channel: 'linux-x64-deb', silent: true })
  const [[program, [shell, ...args]], last] = events as [[string, [string, ...string[]]], string]
  expect([program, last]).toEqual(['pkexec', 'quit'])

  // The host has gone, and the password is being typed.
  await writeFile(path, present)
  const installed = join(folder, 'installed')
  // Even now the download can still be swapped.
  const dpkg = `#!/bin/sh\necho late > "$DOWNLOAD"\ncat "$2" > "${installed}"`
  await writeFile(join(folder, 'dpkg'), dpkg, { mode: 0o755 })
  const PATH = folder + delimiter + process.env.PATH
  const env = { ...process.env, TMPDIR: folder, PATH, DOWNLOAD: path }
  const { status } = spawnSync(shell, args, { env })
  expect([status, await readFile(installed, 'utf8').catch(() => undefined)]).toEqual(result)
  expect((await readdir(folder)).filter((name) => name.startsWith('tmp'))).toEqual([])
})

test('the host stays when nothing can install', async () => {
  const path = join(folder, 'update.deb')
  await writeFile(path, 'package')
  await expect(installLinuxDebUpdate(path, { ...linux, start: failingStart })).rejects.toThrow(
    'pkexec is missing',
  )
  await expect(installLinuxDebUpdate(join(folder, 'update'), linux)).rejects.toThrow(
    'DESKTOP_UPDATE_LAUNCH_FAILED',
  )
  await expect(launchDesktopUpdate(path, { ...linux, platform: 'darwin' })).rejects.toThrow(
    'platform-unsupported',
  )
  expect(events).toEqual([])
})

test('a new AppImage takes the place of the running one, which stays as a backup', async () => {
  const appImage = join(folder, 'VYR.AppImage')
  const downloaded = join(folder, 'cache')
  await writeFile(appImage, 'running')
  await writeFile(`${appImage}.previous`, 'former')
  await writeFile(downloaded, 'new', { mode: 0o600 })
  await launchDesktopUpdate(downloaded, { ...linux, channel: 'linux-x64-appimage', appImage })
  expect(events).toEqual([[appImage, []], 'quit'])
  expect(await readFile(appImage, 'utf8')).toBe('new')
  expect((await stat(appImage)).mode & 0o777).toBe(0o755)
  expect(await readFile(`${appImage}.previous`, 'utf8')).toBe('running')
  expect(await readdir(folder)).toHaveLength(3)
})

test('a failed replacement leaves the running AppImage and nothing else', async () => {
  const appImage = join(folder, 'VYR.AppImage')
  const downloaded = join(folder, 'cache')
  await writeFile(appImage, 'running')
  await writeFile(downloaded, 'new')
  await mkdir(`${appImage}.previous`)
  await writeFile(join(`${appImage}.previous`, 'file'), '')
  await expect(installLinuxAppImageUpdate(downloaded, { appImage, start, quit })).rejects.toThrow()
  expect(await readFile(appImage, 'utf8')).toBe('running')
  expect((await readdir(folder)).toSorted()).toEqual([
    'VYR.AppImage',
    'VYR.AppImage.previous',
    'cache',
  ])
  await expect(installLinuxAppImageUpdate(downloaded, { start, quit })).rejects.toThrow(
    'LINUX_UPDATE_NOT_APPIMAGE',
  )
  expect(events).toEqual([])
})
