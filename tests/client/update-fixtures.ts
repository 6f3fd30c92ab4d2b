import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { DemoService } from '../../service/app.ts'
import { DEMO_IDS } from '../../service/seed/accounts.ts'
import type { Client } from './client.ts'
import { expect, test as base } from './fixtures.ts'
import { installClient } from './installed-client.ts'

export const NEW = 'b'.repeat(40)
export const PROFILE = 'TRENLO VYR Desktop'

interface Fixtures {
  /** Where the client is installed, with a folder for whatever it starts. */
  installation: { folder: string; appImage: string; started: string }
  startInstalled: (environment?: NodeJS.ProcessEnv, switches?: string[]) => Promise<Client>
}

export const test = base.extend<Fixtures>({
  installation: async ({ profile, service }, use) => {
    const appImage = join(profile, 'VYR.AppImage')
    const started = join(profile, 'started')
    mkdirSync(started)
    writeFileSync(appImage, 'the client that runs now')
    const folder = await installClient(profile, service)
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
          ELECTRON_FORCE_IS_PACKAGED: '1',
          XDG_CONFIG_HOME: profile,
          APPIMAGE: appImage,
          TMPDIR: started,
          ...environment,
        },
      }),
    )
  },
})

/** A program that leaves a file in the folder for temporary ones, so a test sees that it ran. */
export const installer = () => new Uint8Array(readFileSync('/usr/bin/mktemp'))

export const updated = ({ appImage, started }: Fixtures['installation']) =>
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

export const order = async ({ control }: DemoService, kind: Parameters<typeof control.send>[1]) =>
  expect(await control.send(DEMO_IDS.client, kind)).toMatchObject({ status: 'completed' })

/** What the service hears of the update that it has ordered. */
export const told = ({ store }: DemoService) =>
  [...store.devices.values()].findLast((device) => device.activity)?.activity?.update
