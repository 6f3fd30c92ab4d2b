import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { DemoService } from '../service/app.ts'
import { publishRelease, RELEASE_KEY_ID } from '../service/families/desktop/desktop-updates.ts'
import { DEMO_IDS } from '../service/seed/accounts.ts'
import { startSites } from '../sites/server.ts'
import { bindAccount } from './client/accounts.ts'
import type { Client } from './client/client.ts'
import { SECOND } from './client/clock.ts'
import { expect, test as base } from './client/fixtures.ts'
import { installClient } from './client/installed-client.ts'
import { waitFor } from './client/wait.ts'

const OLD = 'a'.repeat(40)
const NEW = 'b'.repeat(40)
const PROFILE = 'TRENLO VYR Desktop'

interface Fixtures {
  /** Where the client is installed, with a folder for whatever it starts. */
  installation: { folder: string; appImage: string; started: string }
  startInstalled: (environment?: NodeJS.ProcessEnv, switches?: string[]) => Promise<Client>
}

const test = base.extend<Fixtures>({
  installation: async ({ profile, service }, use) => {
    const appImage = join(profile, 'VYR.AppImage')
    const started = join(profile, 'started')
    mkdirSync(started)
    writeFileSync(appImage, 'the client that runs now')
    const folder = installClient(profile, {
      revision: OLD,
      publishedAt: '2026-01-01T00:00:00.000Z',
      keys: { [RELEASE_KEY_ID]: await service.store.signer.publicKey(RELEASE_KEY_ID) },
    })
    service.store.updatePolicy.enabled = true
    await use({ folder, appImage, started })
  },
  startInstalled: async ({ startClient, profile, installation }, use) => {
    const { folder, appImage, started } = installation
    await use((environment = {}, switches = []) =>
      startClient({
        folder,
        profile: join(profile, PROFILE),
        switches,
        environment: {
          VYR_RUNTIME_PACKAGED: '1',
          XDG_CONFIG_HOME: profile,
          APPIMAGE: appImage,
          TMPDIR: started,
          ...environment,
        },
      }),
    )
  },
})

test.skip(process.platform !== 'linux', 'AppImages run on Linux')

/** A program that leaves a file in the folder for temporary ones, so a test sees that it ran. */
const installer = () => new Uint8Array(readFileSync('/usr/bin/mktemp'))

const updated = ({ appImage, started }: Fixtures['installation']) =>
  expect
    .poll(
      () => [
        // Between the old file's leaving and the new one's coming there is none.
        statSync(appImage, { throwIfNoEntry: false })?.size === installer().length,
        readdirSync(started).some((name) => name.startsWith('tmp.')),
      ],
      { timeout: 20_000 },
    )
    .toEqual([true, true])

test('an installed client finds a release, asks, and makes room for it', async ({
  service,
  startInstalled,
  installation,
}) => {
  await publishRelease(service.store, 'linux-x64-appimage', {
    installer: installer(),
    version: '0.2.0',
    revision: NEW,
  })
  const client = await startInstalled()
  const question = await client.evaluate(
    ({ dialog }) =>
      new Promise<{ message: string; detail?: string }>((resolve) => {
        dialog.showMessageBox = async (...box: unknown[]) => {
          resolve(box.at(-1) as { message: string; detail?: string })
          return { response: 0, checkboxChecked: false }
        }
      }),
  )
  expect(question.message).toBe('新版本安装包已校验，是否现在更新？')
  expect(question.detail).toContain('更新将替换当前 AppImage 并重新启动客户端。')
  await updated(installation)
})

/** A client with an account's page open, and a popup of it, while a new release waits. */
async function atWork(client: Client, { store, control }: DemoService) {
  await client.signIn('client')
  await waitFor('the control channel', () => control.isConnected(DEMO_IDS.client))
  const account = await bindAccount(client, 'zhihu')
  await client.ask('auth', 'openPublisher', account.id)
  await (await client.window({ title: '手动发布页' })).page(`void open('about:blank')`)
  await waitFor('the popup', async () => (await client.windows()).length === 3)
  const release = { installer: installer(), version: '0.2.0', revision: NEW }
  await publishRelease(store, 'linux-x64-appimage', release)
  return account
}

const order = async ({ control }: DemoService, kind: Parameters<typeof control.send>[1]) =>
  expect(await control.send(DEMO_IDS.client, kind)).toMatchObject({ status: 'completed' })

/** What the service hears of the update that it has ordered. */
const told = ({ store }: DemoService) =>
  [...store.devices.values()].findLast((device) => device.activity)?.activity?.update

test('an ordered update waits for the work that is going on, and tells which', async ({
  service,
  sites,
  clock,
  startInstalled,
  installation,
}) => {
  const client = await startInstalled()
  await atWork(client, service)
  await order(service, 'update-client')
  const waitsFor = (blockedReason: string) =>
    expect.poll(() => told(service)).toMatchObject({ status: 'waiting', blockedReason })
  await waitsFor('platform-window')

  let answer = () => {}
  const until = new Promise<void>((resolve) => (answer = resolve))
  sites.faults.add('GET www.zhihu.com/*', { kind: 'held', until }, Infinity)
  await order(service, 'check-platform-logins')
  await clock.advance(5 * SECOND)
  await waitsFor('platform-login-check')

  answer()
  await (await client.window({ title: '手动发布页' })).close()
  await updated(installation)
})

test('a forced update closes the windows, takes no new work and lets the old end first', async ({
  service,
  clock,
  startInstalled,
  installation,
}) => {
  const client = await startInstalled()
  const { id } = await atWork(client, service)
  // Windows are listed in no fixed order. In this one a popup is gone before its turn comes.
  await client.evaluate(({ BrowserWindow }) => {
    const list = BrowserWindow.getAllWindows.bind(BrowserWindow)
    BrowserWindow.getAllWindows = () => list().toSorted((a, b) => a.id - b.id)
  })
  service.faults.add('POST /api/platform-accounts/:id/unbind', { kind: 'slow', ms: 600_000 })
  client.ask('auth', 'remove', id).catch(() => {})
  await waitFor('the request', () => service.calls.some((call) => call.endsWith('/unbind')))
  await order(service, 'force-update-client')

  await waitFor('the windows to close', async () => (await client.windows()).length === 1)
  await expect(client.ask('auth', 'list')).rejects.toThrow('UPDATE_INSTALLING')
  const signIn = `vyrDesktop.login.signIn('client', 'vyr-demo').catch(String)`
  expect(await client.page(signIn)).toContain('UPDATE_INSTALLING')
  expect(readdirSync(installation.started).join()).not.toContain('tmp.')
  await clock.advance(20 * SECOND) // the host gives the request up
  await updated(installation)
})

test('no update is installed for a login that the service no longer confirms', async ({
  service,
  startInstalled,
}) => {
  const client = await startInstalled()
  await atWork(client, service)
  service.faults.add('GET /api/auth/me', { kind: 'refused', status: 503 }, Infinity)
  await order(service, 'force-update-client')
  await expect.poll(() => told(service)).toMatchObject({ status: 'failed' })
  expect(await client.windows()).toHaveLength(3)
})

test('an installed build verifies itself against the service that it ships for', async ({
  profile,
  service,
  startInstalled,
}) => {
  const report = join(profile, 'report.json')
  const sites = await startSites([{ hosts: ['vyr.example'], fetch: service.fetch }])
  const smoke = join(profile, PROFILE, 'package-tests', 'one')
  mkdirSync(join(smoke, '..'), { recursive: true })
  const client = await startInstalled(
    { VYR_API: '', VYR_DESKTOP_USER_DATA: smoke, VYR_PACKAGE_REPORT: report },
    ['--vyr-package-smoke', ...sites.switches],
  )
  await expect.poll(() => client.process.exitCode).not.toBeNull()
  expect([client.process.exitCode, client.output]).toEqual([0, ''])
  const { ok, checks, noAuthenticatedWrites } = JSON.parse(readFileSync(report, 'utf8')) as {
    ok: boolean
    checks: unknown[]
    noAuthenticatedWrites: boolean
  }
  expect([ok, checks.length, noAuthenticatedWrites]).toEqual([true, 15, true])
  await sites.close()
})
