import { existsSync, mkdirSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeEach, describe, expect, test } from 'vitest'
import { COMMON_API } from '../core/settings/service.ts'
import { temporaryFolder } from '../core/testing.ts'
import { desktopConfiguration } from './app-configuration.ts'
import { prepareDesktopProfile } from './app-profile.ts'
import { mainWindowLayout } from './console/main-window-layout.ts'

const configure = (packaged: boolean, environment: NodeJS.ProcessEnv = {}, appData = '/data') =>
  desktopConfiguration({ packaged, appData, environment })

test('installed and development runs never share a profile', () => {
  expect(configure(true)).toEqual({
    name: 'TRENLO VYR Desktop',
    displayName: 'OrvaneVYR',
    appId: 'com.trenlo.vyr.desktop',
    profileRoot: '/data/TRENLO VYR Desktop',
    userData: '/data/TRENLO VYR Desktop',
    apiBase: COMMON_API,
    devUrl: undefined,
    logs: '/data/TRENLO VYR Desktop/logs',
  })
  expect(configure(false)).toMatchObject({
    userData: '/data/VYR Desktop',
    apiBase: 'http://127.0.0.1:8787',
  })
})

test.each([
  ['a relative profile', { VYR_DESKTOP_USER_DATA: 'profile' }, '必须为绝对路径'],
  [
    'a sibling whose name begins like the profile folder',
    { VYR_DESKTOP_USER_DATA: '/data/TRENLO VYR Desktop 2' },
    '只允许使用自己的',
  ],
  ['another HTTPS service', { VYR_API: 'https://other.example' }, `仅支持 ${COMMON_API}；`],
])('an installed client refuses %s', (_what, environment, message) => {
  expect(() => configure(true, environment)).toThrow(message)
})

test('an installed client takes a folder inside its profile and ignores a development console', () => {
  const profile = '/data/TRENLO VYR Desktop/second'
  const environment = {
    VYR_DESKTOP_USER_DATA: profile,
    VYR_API: 'http://127.0.0.1:9000',
    VYR_RENDERER_URL: 'http://127.0.0.1:5173',
  }
  expect(configure(true, environment)).toMatchObject({
    userData: profile,
    apiBase: 'http://127.0.0.1:9000',
    devUrl: undefined,
  })
  expect(configure(false, environment).devUrl).toBe('http://127.0.0.1:5173/')
  expect(() => configure(false, { VYR_RENDERER_URL: 'https://elsewhere.example' })).toThrow()
})

describe('the profile folder of an installed client', () => {
  let appData: string
  beforeEach(() => {
    appData = temporaryFolder()
  })

  const prepare = (profile?: string, packageSmoke = false) =>
    prepareDesktopProfile({
      configuration: configure(true, { VYR_DESKTOP_USER_DATA: profile }, appData),
      packaged: true,
      packageSmoke,
      explicitProfile: profile,
    })

  test('is made where it is missing, and may exist', () => {
    const inner = join(appData, 'TRENLO VYR Desktop/a/b')
    expect(prepare(inner)).toEqual({ freshSmokeProfile: false, userData: inner })
    expect(prepare(inner)).toEqual({ freshSmokeProfile: false, userData: inner })
  })

  test('exists from the very first development run', () => {
    const configuration = configure(false, {}, join(appData, 'new'))
    prepareDesktopProfile({ configuration, packaged: false, explicitProfile: undefined })
    expect(existsSync(configuration.userData)).toBe(true)
  })

  test.skipIf(process.platform === 'win32')('is closed to other users of the computer', () => {
    const configuration = configure(false, {}, join(appData, 'new'))
    prepareDesktopProfile({ configuration, packaged: false, explicitProfile: undefined })
    const { userData: installed = '' } = prepare(join(appData, 'TRENLO VYR Desktop/a'))
    const tests = join(appData, 'TRENLO VYR Desktop/package-tests')
    const { userData: verified = '' } = prepare(join(tests, 'one'), true)
    const folders = [configuration.userData, dirname(installed), installed, verified]
    expect(folders.filter((folder) => statSync(folder).mode & 0o077)).toEqual([])
  })

  test('may be neither a link nor a file, at any level', () => {
    const outside = join(appData, 'outside')
    mkdirSync(outside)
    const root = join(appData, 'TRENLO VYR Desktop')
    symlinkSync(outside, root)
    expect(() => prepare()).toThrow('不能是链接或文件')
    rmSync(root)
    mkdirSync(root)
    writeFileSync(join(root, 'file'), '')
    expect(() => prepare(join(root, 'file', 'inner'))).toThrow('不能是链接或文件')
  })

  test('of a self-verification is fresh and lies among its kind', () => {
    const tests = join(appData, 'TRENLO VYR Desktop/package-tests')
    expect(prepare(join(tests, 'one'), true).freshSmokeProfile).toBe(true)
    expect(() => prepare(join(tests, 'one'), true)).toThrow('不能复用已有配置目录')
    for (const wrong of [tests, join(appData, 'TRENLO VYR Desktop/one'), undefined]) {
      expect(() => prepare(wrong, true)).toThrow('必须显式指定')
    }
  })
})

test.each([
  [
    'a first window, centred',
    { width: 1280, height: 720 },
    undefined,
    [16, 16, 1248, 688, 900, 600],
  ],
  ['a small screen', { width: 800, height: 600 }, undefined, [16, 16, 768, 568, 768, 568]],
  [
    'a window half outside, moved back in its size',
    { width: 1920, height: 1080 },
    { x: 1500, y: -40, width: 1000, height: 700 },
    [920, 0, 1000, 700, 900, 600],
  ],
])('%s', (_case, size, previous, expected) => {
  const { x, y, width, height, minWidth, minHeight } = mainWindowLayout(
    { x: 0, y: 0, ...size },
    previous,
  )
  expect([x, y, width, height, minWidth, minHeight]).toEqual(expected)
})
