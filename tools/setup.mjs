import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))

/** Runs a program to its end. Its output appears only when it fails, unless told otherwise.
 * @param {string} program
 * @param {readonly string[]} args
 * @param {{ output?: 'always' | 'on-failure' | 'never', env?: NodeJS.ProcessEnv }} [options]
 * @returns {Promise<void>} */
export function run(program, args, { output = 'on-failure', env = process.env } = {}) {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      cwd: root,
      env,
      stdio: output === 'always' ? 'inherit' : ['ignore', 'pipe', 'pipe'],
      // There these two are scripts. A program's path, with its blanks, must meet no shell.
      shell: process.platform === 'win32' && ['npm', 'npx'].includes(program),
    })
    /** @type {Buffer[]} */
    const said = []
    child.stdout?.on('data', (part) => said.push(part))
    child.stderr?.on('data', (part) => said.push(part))
    child.once('error', reject)
    child.once('exit', (code, signal) => {
      if (code === 0) return resolve()
      if (output === 'on-failure') process.stderr.write(Buffer.concat(said))
      reject(new Error(`"${[program, ...args].join(' ')}" failed (${signal ?? code})`))
    })
  })
}

const INSTALLING = `${root}.cache/installing`

/** Installs the packages of the lock file, unless they are there already. */
export async function ensurePackages() {
  checkNode()
  while (!packagesInstalled()) {
    if (!claim(INSTALLING)) {
      // Two installations at once would tear each other's files away.
      await sleep(500)
      continue
    }
    try {
      console.log('Installing packages…')
      await run('npm', ['ci', '--include=dev', '--no-audit', '--no-fund'])
      if (!packagesInstalled()) throw new Error('the installed packages differ from the lock file')
    } finally {
      rmSync(INSTALLING, { force: true })
    }
  }
}

/** Electron's installer and the build tools load ES modules with `require`. */
function checkNode() {
  const [major = 0, minor = 0] = process.versions.node.split('.').map(Number)
  if (major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19)) return
  throw new Error(`VYR needs Node.js 20.19, 22.12 or newer; this is ${process.versions.node}.`)
}

function packagesInstalled() {
  const wanted = readPackages('package-lock.json')
  const present = readPackages('node_modules/.package-lock.json')
  return (
    wanted !== undefined &&
    present !== undefined &&
    Object.entries(wanted).every(
      ([path, { version, optional }]) =>
        path === '' || present[path]?.version === version || (optional && !present[path]),
    )
  )
}

/** @param {string} file
 * @returns {Record<string, { version?: string, optional?: boolean }> | undefined} */
function readPackages(file) {
  try {
    return JSON.parse(readFileSync(root + file, 'utf8')).packages
  } catch {
    return undefined
  }
}

/** Takes a lock file, unless a running process has it. What a killed one left is taken over.
 * @param {string} lock */
export function claim(lock) {
  mkdirSync(dirname(lock), { recursive: true })
  if (existsSync(lock) && !holderRuns(lock)) rmSync(lock, { force: true })
  try {
    writeFileSync(lock, String(process.pid), { flag: 'wx' })
    return true
  } catch (error) {
    if (/** @type {NodeJS.ErrnoException} */ (error).code === 'EEXIST') return false
    throw error
  }
}

/** @param {string} lock */
function holderRuns(lock) {
  try {
    const pid = Number(readFileSync(lock, 'utf8'))
    return pid > 0 && process.kill(pid, 0)
  } catch {
    return false // it has ended, perhaps just now
  }
}

/** Ends a command line program with what is wrong instead of a stack.
 * @param {() => Promise<void>} work */
export async function main(work) {
  try {
    await work()
  } catch (error) {
    console.error(`\n${error instanceof Error ? error.message : String(error)}`)
    process.exitCode = 1
  }
}
