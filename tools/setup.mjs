import { spawn } from 'node:child_process'
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))

/** Runs a program to its end. Its output appears only when it fails, or at once when `show` is set.
 * @param {string} program
 * @param {readonly string[]} args
 * @param {{ show?: boolean, env?: NodeJS.ProcessEnv }} [options]
 * @returns {Promise<void>} */
export function run(program, args, { show = false, env = process.env } = {}) {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      cwd: root,
      env,
      stdio: show ? 'inherit' : ['ignore', 'pipe', 'pipe'],
      shell: process.platform === 'win32',
    })
    /** @type {Buffer[]} */
    const output = []
    child.stdout?.on('data', (part) => output.push(part))
    child.stderr?.on('data', (part) => output.push(part))
    child.once('error', reject)
    child.once('exit', (code, signal) => {
      if (code === 0) return resolve()
      if (!show) process.stderr.write(Buffer.concat(output))
      reject(new Error(`"${[program, ...args].join(' ')}" failed (${signal ?? code})`))
    })
  })
}

const INSTALLING = `${root}.cache/installing`

/** Installs the packages of the lock file, unless they are there already. */
export async function ensurePackages() {
  mkdirSync(`${root}.cache`, { recursive: true })
  while (!packagesInstalled()) {
    if (!claimInstallation()) {
      // Two installations at once would tear each other's files away.
      await sleep(500)
      continue
    }
    try {
      console.log('Installing packages…')
      await run('npm', ['ci', '--no-audit', '--no-fund'])
      if (!packagesInstalled()) throw new Error('the installed packages differ from the lock file')
    } finally {
      rmSync(INSTALLING, { force: true })
    }
  }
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

/** False while another process installs; what a killed one left behind is taken over. */
function claimInstallation() {
  try {
    writeFileSync(INSTALLING, String(process.pid), { flag: 'wx' })
    return true
  } catch {
    if (!installerRuns()) rmSync(INSTALLING, { force: true })
    return false
  }
}

function installerRuns() {
  try {
    const pid = Number(readFileSync(INSTALLING, 'utf8'))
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
