import { existsSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { ensureClientBrowser } from '../browsers.mjs'
import { root, run } from '../setup.mjs'

const ELECTRON = `${root}node_modules/electron/`
const DAY_MS = 24 * 60 * 60 * 1000

/** @typedef {{ name: string, program: string, args: string[], env: NodeJS.ProcessEnv }} Program */

/**
 * The client runs on Electron. Where its binary can't be had, or has no display to start on, our
 * own stand-in runs the client on the system's Chromium.
 * @param {{ visible: boolean, demo: boolean }} wish
 * @returns {Promise<Program>}
 */
export async function findClientProgram({ visible, demo }) {
  const electron = visible ? await findElectron() : undefined
  const links = demo ? ['-r', `${root}tools/start/demo-links.cjs`] : []
  if (electron) {
    const args = [...links, '.', ...sandboxSwitches(demo)]
    return { name: 'Electron', program: electron, args, env: {} }
  }
  const browser = await ensureClientBrowser()
  return {
    name: `${browser}, in place of Electron`,
    program: process.execPath,
    args: ['-r', './desktop/runtime/register.cjs', ...links, 'dist/desktop/main.cjs'],
    env: { VYR_CHROMIUM: browser, VYR_HEADED: visible ? '1' : '' },
  }
}

async function findElectron() {
  if (process.env.VYR_NO_ELECTRON === '1') return undefined
  const failed = `${root}.cache/no-electron`
  if (!existsSync(`${ELECTRON}path.txt`)) {
    if (existsSync(failed) && Date.now() - statSync(failed).mtimeMs < DAY_MS) return undefined
    console.log('Fetching Electron…')
    try {
      await run(process.execPath, [`${ELECTRON}install.js`], { output: 'never' })
    } catch {
      writeFileSync(failed, '')
      console.log(
        'Electron could not be downloaded. That is tried again tomorrow; ' +
          'to try now and see why: node node_modules/electron/install.js',
      )
      return undefined
    }
  }
  return `${ELECTRON}dist/${readFileSync(`${ELECTRON}path.txt`, 'utf8')}`
}

/**
 * Electron ends at once where it can't have its sandbox.
 * @param {boolean} demo
 */
function sandboxSwitches(demo) {
  if (process.platform !== 'linux') return []
  if (process.getuid?.() === 0) {
    console.log('As root, Electron runs without its sandbox.')
    return ['--no-sandbox']
  }
  const helper = `${ELECTRON}dist/chrome-sandbox`
  if (!namespacesForbidden() || isRootsProgram(helper)) return []
  const remedy =
    "This system allows Electron's sandbox only after:\n" +
    `  sudo chown root "${helper}" && sudo chmod 4755 "${helper}"`
  // Real sites need the sandbox; the demo shows nothing but our own pages.
  if (!demo) throw new Error(remedy)
  console.log(`${remedy}\nThe demo runs without it.`)
  return ['--no-sandbox']
}

/** The first rule is Ubuntu's since 24.04, the second that of hardened Debian kernels. */
function namespacesForbidden() {
  return (
    kernelSetting('apparmor_restrict_unprivileged_userns') === '1' ||
    kernelSetting('unprivileged_userns_clone') === '0'
  )
}

/** @param {string} name */
function kernelSetting(name) {
  const file = `/proc/sys/kernel/${name}`
  return existsSync(file) ? readFileSync(file, 'utf8').trim() : undefined
}

/** @param {string} file */
function isRootsProgram(file) {
  const facts = statSync(file, { throwIfNoEntry: false })
  return facts?.uid === 0 && (facts.mode & 0o4000) !== 0
}
