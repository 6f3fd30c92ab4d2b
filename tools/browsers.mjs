import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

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

export const findClientBrowser = () => find(CLIENT)
export const findTestBrowser = () => find(TESTS)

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
  const found = [...onPath, ...installedBrowsers()].find(isProgram)
  if (found) return found
  throw new Error(
    `No Chromium found. Install it (on Debian: apt-get install ${debian}) or name one in ${setting}.`,
  )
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
