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
  for (const program of programs) {
    for (const folder of (process.env.PATH ?? '').split(delimiter)) {
      const path = join(folder, program)
      if (folder && isProgram(path)) return path
    }
  }
  throw new Error(
    `No Chromium found. Install it (on Debian: apt-get install ${debian}) or name one in ${setting}.`,
  )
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
