import { mkdir, readdir, readFile, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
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
const failingStart: StartProcess = async (program) => {
  throw new Error(`${program} is missing`)
}

test.each([
  [true, ['/S', '--updated', '--force-run']],
  [false, []],
])('Windows runs the installer itself (silent: %s)', async (silent, args) => {
  await launchDesktopUpdate('C:\\update.exe', { platform: 'win32', silent, start, quit })
  expect(events).toEqual([['C:\\update.exe', args, { hidden: silent }], 'quit'])
})

test('a deb package is installed with the rights of an administrator', async () => {
  const path = join(folder, 'update.deb')
  await writeFile(path, 'package')
  const channel = 'linux-x64-deb'
  await launchDesktopUpdate(path, { platform: 'linux', channel, silent: true, start, quit })
  expect(events).toEqual([['pkexec', ['dpkg', '-i', path]], 'quit'])
})

test('the host stays when nothing can install', async () => {
  const path = join(folder, 'update.deb')
  await writeFile(path, 'package')
  await expect(installLinuxDebUpdate(path, { start: failingStart, quit })).rejects.toThrow(
    'pkexec is missing',
  )
  await expect(installLinuxDebUpdate(join(folder, 'update'), { start, quit })).rejects.toThrow(
    'DESKTOP_UPDATE_LAUNCH_FAILED',
  )
  await expect(launchDesktopUpdate(path, { platform: 'darwin', start, quit })).rejects.toThrow(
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
  await launchDesktopUpdate(downloaded, {
    platform: 'linux',
    channel: 'linux-x64-appimage',
    appImage,
    start,
    quit,
  })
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
