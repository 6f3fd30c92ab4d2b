import { accessSync, constants, existsSync } from 'node:fs'
import { createRequire } from 'node:module'
import { delimiter, join } from 'node:path'
import { run } from './setup.mjs'

/**
 * The two browsers of the project. The client wants a full Chromium, since the headless shell has
 * no windows; tests want the shell, since a fresh page costs it a sixth.
 */
const CLIENT = {
  setting: 'VYR_CHROMIUM',
  programs: ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome'],
  debian: 'chromium',
}
const TESTS = {
  setting: 'VYR_TEST_CHROMIUM',
  programs: ['chromium-headless-shell', ...CLIENT.programs],
  debian: 'chromium-headless-shell',
}

const FONTS = ['fonts-noto-cjk', 'fonts-noto-color-emoji']

export const findClientBrowser = () => find(CLIENT)
export const findTestBrowser = () => find(TESTS)

/** These two fetch the browser first where it is missing and can be had. */
export const ensureClientBrowser = () => ensure(CLIENT)
export const ensureTestBrowser = () => ensure(TESTS)

/** The real Electron, for tests that shall run on it. */
export const TEST_ELECTRON = process.env.VYR_TEST_ELECTRON
/** It starts as root only without its sandbox. */
export const ELECTRON_SETTINGS = process.getuid?.() === 0 ? { ELECTRON_DISABLE_SANDBOX: '1' } : {}

/** @param {typeof CLIENT} wanted */
async function ensure(wanted) {
  if (process.env[wanted.setting]) return find(wanted)
  if (isDebiansRoot()) await installPackages([wanted.debian, ...FONTS])
  try {
    return find(wanted)
  } catch {
    console.log('Fetching a browser…')
    await run('npx', ['playwright', 'install', 'chromium'], { output: 'never' }).catch(() => {})
    return find(wanted)
  }
}

function isDebiansRoot() {
  return process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')
}

/** @param {string[]} names */
async function installPackages(names) {
  const present = await run('dpkg', ['-s', ...names], { output: 'never' }).then(
    () => true,
    () => false,
  )
  if (present) return
  console.log(`Installing ${names.join(', ')}…`)
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  const install = ['install', '-qy', '--no-install-recommends', ...names]
  try {
    await run('apt-get', ['update', '-q'], { env })
    await run('apt-get', install, { env })
  } catch {
    // Another browser may do, and pages are readable in other fonts.
    console.log('They could not be installed.')
  }
}

/** @param {typeof CLIENT} wanted */
function find({ setting, programs, debian }) {
  const named = process.env[setting]
  if (named) {
    if (isProgram(named)) return named
    throw new Error(`${setting} names no program: ${named}`)
  }
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean)
  const ending = process.platform === 'win32' ? '.exe' : ''
  const onPath = programs.flatMap((name) => folders.map((folder) => join(folder, name + ending)))
  const found = [...onPath, ...installedBrowsers()].find(isProgram) ?? fetchedBrowser()
  if (found) return found
  throw new Error(
    `No Chromium found. Install it (on Debian: apt-get install ${debian}) or name one in ${setting}.`,
  )
}

/** What Playwright has fetched, if it has. */
function fetchedBrowser() {
  /** @type {typeof import('playwright-core')} */
  const { chromium } = createRequire(import.meta.url)('playwright-core')
  const program = chromium.executablePath()
  return isProgram(program) ? program : undefined
}

/** On Windows and macOS, installers put a browser on no PATH. */
function installedBrowsers() {
  if (process.platform === 'darwin') {
    return ['Chromium', 'Google Chrome', 'Microsoft Edge'].map(
      (name) => `/Applications/${name}.app/Contents/MacOS/${name}`,
    )
  }
  const folders = ['LOCALAPPDATA', 'PROGRAMFILES', 'PROGRAMFILES(X86)'].flatMap(
    (name) => process.env[name] ?? [],
  )
  return [
    'Chromium/Application/chrome.exe',
    'Google/Chrome/Application/chrome.exe',
    'Microsoft/Edge/Application/msedge.exe',
  ].flatMap((program) => folders.map((folder) => join(folder, program)))
}

/** @param {string} path */
function isProgram(path) {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}
