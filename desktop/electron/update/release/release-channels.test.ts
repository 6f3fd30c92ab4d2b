/*
 * Runs one host description after another through `desktopUpdateCapability` and compares the
 * channel it picks, or the reason it gives for having none. Each row changes the packaged x64
 * Linux host below by what its title says.
 */
import { expect, test } from 'vitest'
import { desktopUpdateCapability } from './release-channels.ts'

const linux = {
  packaged: true,
  packageSmoke: false,
  platform: 'linux',
  arch: 'x64',
} as const

// An empty `appImage` is falsy and so counts as absent, which leaves the deb channel.
test.each([
  ['a development run', { ...linux, packaged: false }, 'unpackaged'],
  ['a self-verification', { ...linux, packageSmoke: true }, 'package-smoke'],
  ['an installed package', linux, 'linux-x64-deb'],
  ['an installed package with an empty variable', { ...linux, appImage: '' }, 'linux-x64-deb'],
  ['an AppImage', { ...linux, appImage: '/home/user/VYR.AppImage' }, 'linux-x64-appimage'],
  ['Windows', { ...linux, platform: 'win32' }, 'win32-x64'],
  [
    'Windows on another processor',
    { ...linux, platform: 'win32', arch: 'arm64' },
    'platform-unsupported',
  ],
  ['macOS', { ...linux, platform: 'darwin' }, 'platform-unsupported'],
] as const)('%s has its way to update, or a reason why not', (_what, host, expected) => {
  const capability = desktopUpdateCapability(host)
  expect(capability.supported ? capability.channel : capability.reason).toBe(expected)
})
