import { readFile, stat, writeFile } from 'node:fs/promises'
import { isAbsolute, join, relative } from 'node:path'
import type { App, BrowserWindow } from 'electron'
import { membersOf } from '../../core/foreign-data.ts'
import { COMMON_API } from '../../core/settings/service.ts'
import { sleep } from '../../core/timers.ts'
import { isPackagedRuntimeHost } from '../../update/release/release-channels.ts'
import {
  DESKTOP_APP_ID,
  PACKAGED_DISPLAY_NAME,
  PACKAGED_NAME,
  type DesktopConfiguration,
} from '../app-configuration.ts'
import type { ProfilePreparation } from '../app-profile.ts'
import { isInside } from '../inside-folder.ts'

const SIGN_IN_POLLS = 160
const POLL_MS = 50

export interface PackageSmokeOptions {
  app: Pick<App, 'isPackaged' | 'getName' | 'getPath' | 'getAppPath' | 'hasSingleInstanceLock'>
  createWindow: (options: { show: boolean }) => Promise<BrowserWindow>
  configuration: DesktopConfiguration
  profilePreparation: ProfilePreparation
  distDir: string
  preload: string
  environment?: NodeJS.ProcessEnv
  /** Checks the script packs that the service offers, when the run is asked to. */
  publishingPacks?: (check: Check) => Promise<unknown[]>
}

/** Notes a passed check; fails the whole run for one that doesn't pass. */
export type Check = (passed: boolean, name: string) => asserts passed

/**
 * An installed build verifies itself: it opens its window, looks at what stands and writes a report.
 * It signs nobody in and changes nothing at the service.
 */
export async function packageSmoke(options: PackageSmokeOptions): Promise<void> {
  const { app, configuration, createWindow, environment = process.env } = options
  const checks: { name: string; passed: true }[] = []
  const check: Check = (passed, name) => {
    if (!passed) throw new Error(`self-verification failed: ${name}`)
    checks.push({ name, passed: true })
  }

  const report = environment.VYR_PACKAGE_REPORT ?? ''
  if (!isAbsolute(report)) throw new Error('VYR_PACKAGE_REPORT must name an absolute path')
  checkInstallation(check, options)
  await checkFiles(check, options)

  const window = await createWindow({ show: false })
  await checkConsole(check, window)
  checkManifest(check, await readManifest(app.getAppPath()))
  const publishingPacks = await options.publishingPacks?.(check)

  const result = {
    ok: true,
    checkedAt: new Date().toISOString(),
    checks,
    packaged: true,
    api: configuration.apiBase,
    appId: configuration.appId,
    applicationPath: app.getAppPath(),
    executablePath: process.execPath,
    userData: configuration.userData,
    electron: process.versions.electron,
    chromium: process.versions.chrome,
    node: process.versions.node,
    noAuthenticatedWrites: true,
    publishingPacks,
  }
  // An older report is never taken for this one.
  await writeFile(report, `${JSON.stringify(result, null, 2)}\n`, { flag: 'wx', mode: 0o600 })
  window.destroy()
}

function checkInstallation(
  check: Check,
  { app, configuration, profilePreparation, environment = process.env }: PackageSmokeOptions,
): void {
  const { appId, apiBase, devUrl, userData, profileRoot } = configuration
  check(
    app.isPackaged && isPackagedRuntimeHost(process.platform, process.arch),
    'installed build on a supported system',
  )
  check(
    app.getName() === PACKAGED_NAME && appId === DESKTOP_APP_ID,
    'independent application identity',
  )
  check(
    apiBase === COMMON_API && devUrl === undefined && !environment.VYR_API,
    'packaged default connects to common',
  )
  check(
    profilePreparation.freshSmokeProfile &&
      profilePreparation.userData === userData &&
      environment.VYR_DESKTOP_USER_DATA === userData,
    'fresh isolated smoke profile prepared before startup',
  )
  check(app.hasSingleInstanceLock(), 'single instance lock held')
  const profile = app.getPath('userData')
  check(
    isInside(profile, profileRoot) &&
      relative(profileRoot, profile) !== '' &&
      app.getPath('sessionData') === profile,
    'own userData and sessionData',
  )
}

async function checkFiles(
  check: Check,
  { app, distDir, preload }: PackageSmokeOptions,
): Promise<void> {
  const files = await Promise.all([stat(join(distDir, 'index.html')), stat(preload)])
  const archive = app.getAppPath()
  check(
    files.every((file) => file.isFile()) &&
      preload === join(archive, 'dist/desktop/preload.cjs') &&
      archive.endsWith('.asar') &&
      isInside(distDir, archive),
    'console and bridge script ship inside the packed archive',
  )
}

async function checkConsole(check: Check, window: BrowserWindow): Promise<void> {
  const { webContents } = window
  const inPage = (expression: string): Promise<unknown> => webContents.executeJavaScript(expression)

  for (let polls = 0; !(await inPage(`Boolean(document.getElementById('login-user'))`)); polls++) {
    if (polls === SIGN_IN_POLLS) throw new Error('the sign-in form did not appear')
    await sleep(POLL_MS)
  }
  const onConsole = (): boolean => webContents.getURL().startsWith('vyr://app/')
  check(onConsole(), 'privileged renderer uses only bundled vyr origin')
  check(
    window.getTitle() === PACKAGED_DISPLAY_NAME,
    'visible installed window keeps the product name after renderer load',
  )
  check(
    (await inPage(
      `vyrDesktop.protocolVersion === 1 && typeof process === 'undefined' && typeof require === 'undefined'`,
    )) === true,
    'bridge present without access to the host runtime',
  )
  check(
    (await inPage(
      `!document.querySelector('.login-card .tabs') && ['signIn', 'resume'].every((name) => typeof vyrDesktop.login[name] === 'function')`,
    )) === true,
    'client sign-in without a choice of runtime',
  )
  check(
    (await inPage(`vyrDesktop.updates.status().then(({ data }) =>
      data?.status === 'unsupported' && data.unsupportedReason === 'package-smoke' &&
      data.supported === false &&
      ['check', 'install'].every((name) => typeof vyrDesktop.updates[name] === 'function') &&
      document.querySelector('.login-card .vyr-update-entry')?.ariaHasPopup === 'dialog')`)) ===
      true,
    'packaged updater bridge and visible check control exist without starting an installer in smoke mode',
  )
  check(
    (await inPage(`fetch('/api/auth/me').then(({ status }) => status)`)) === 401,
    'API proxy reaches common without logging in',
  )
  await window.loadURL('vyr://app/platform-accounts')
  check(onConsole(), 'bundled SPA direct route resolves')
}

async function readManifest(archive: string): Promise<unknown> {
  return JSON.parse(await readFile(join(archive, 'desktop-release.json'), 'utf8'))
}

function checkManifest(check: Check, manifest: unknown): void {
  const { web, autoUpdate } = membersOf(manifest)
  const revision = membersOf(web).sourceRevision
  check(
    typeof revision === 'string' &&
      revision.length === 40 &&
      autoUpdate === 'download-then-confirm',
    'source snapshot and download-then-confirm policy are recorded',
  )
}
