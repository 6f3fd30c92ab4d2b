import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { publishRelease, RELEASE_KEY_ID } from '../service/families/desktop/desktop-updates.ts'
import { DEMO_IDS } from '../service/seed/accounts.ts'
import { startSites } from '../sites/server.ts'
import type { Client } from './client/client.ts'
import { expect, test as base } from './client/fixtures.ts'
import { installClient } from './client/installed-client.ts'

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
        statSync(appImage).size === installer().length,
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

test('the service can order an update, which closes what stands in its way', async ({
  service,
  startInstalled,
  installation,
}) => {
  const client = await startInstalled()
  await client.signIn('client')
  await expect.poll(() => service.control.isConnected(DEMO_IDS.client)).toBe(true)
  await client.evaluate(async ({ BrowserWindow }) => {
    await new BrowserWindow().loadURL('about:blank')
  })
  await publishRelease(service.store, 'linux-x64-appimage', {
    installer: installer(),
    version: '0.2.0',
    revision: NEW,
  })
  const command = await service.control.send(DEMO_IDS.client, 'force-update-client')
  expect(command.status).toBe('completed')
  await updated(installation)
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
