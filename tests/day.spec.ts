/** All at once, as on a user's computer: the queue, monitoring, an unsteady service and an update. */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { ENGINE_KEYS, PLATFORM_KEYS } from '../bridge/platforms.ts'
import type { DemoService } from '../service/app.ts'
import { publishRelease } from '../service/families/desktop/desktop-updates.ts'
import { DEMO_IDS } from '../service/seed/accounts.ts'
import { bindAccount } from './client/accounts.ts'
import { HOUR } from './client/clock.ts'
import { expect } from './client/fixtures.ts'
import {
  addJob,
  clearOpenJobs,
  countSends,
  runJob,
  saidBy,
  signInToEngines,
} from './client/monitoring.ts'
import { AUTOMATIC, queueOf } from './client/publishing-queue.ts'
import { addTask } from './client/publishing.ts'
import { installer, NEW, order, PROFILE, test, updated } from './client/update-fixtures.ts'
import { waitFor } from './client/wait.ts'

const PATIENCE = { timeout: 900_000, intervals: [500] }
const ONCE_EACH = Object.fromEntries(ENGINE_KEYS.map((engine) => [engine, 1]))

test.skip(process.platform !== 'linux', 'AppImages run on Linux')
test.describe.configure({ timeout: 1_800_000 })

/** It turns away some looks at the queue, and loses its answer to some receipts. */
function makeUnsteady({ faults }: DemoService): void {
  faults.add('GET /api/desktop/publish-tasks', { kind: 'refused', status: 503 }, 2)
  faults.add('POST /api/desktop/publish-queue/:taskId/complete', { kind: 'reply-lost' }, 3)
}

function filesIn(folder: string): string[] {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => join(parentPath, name))
}

test("a day's work on twelve accounts and five engines happens once, and leaves nothing lying @long", async ({
  service,
  sites,
  clock,
  profile,
  startInstalled,
  installation,
}) => {
  const { store, control } = service
  const client = await startInstalled()
  clearOpenJobs(service)
  await client.enter('client')
  const token = await client.page<string>(`localStorage.getItem('vyr_token')`)
  const accounts = []
  for (const platformKey of PLATFORM_KEYS) accounts.push(await bindAccount(client, platformKey))
  for (const engine of ENGINE_KEYS) await signInToEngines(client, [engine])
  await clock.advance(2 * HOUR)

  const temporaryFiles = () => readdirSync(installation.started)
  const atFirst = temporaryFiles()
  makeUnsteady(service)
  const tasks = accounts.map((account) => addTask(service, account, { images: 1 }))
  const job = addJob(service, ENGINE_KEYS)
  await client.ask('publishing', 'queueStart', AUTOMATIC)
  await runJob(client, job)
  const ends = () => tasks.map(({ row }) => `${row.platformKey} ${row.status}`)
  await expect.poll(() => ends().join(), PATIENCE).not.toMatch(/queued|running|submitting/u)
  await expect.poll(() => queueOf(client), PATIENCE).toMatchObject({ waitingTasks: [] })

  expect(ends()).toEqual(PLATFORM_KEYS.map((platformKey) => `${platformKey} published`))
  const posts = PLATFORM_KEYS.flatMap((platformKey) => sites.platforms[platformKey].content.posts)
  expect(posts.map(({ url }) => url)).toEqual(tasks.map(({ row }) => row.publishedUrl))
  expect(countSends(sites, job)).toEqual(ONCE_EACH)
  await expect.poll(() => client.windows()).toHaveLength(1)
  await expect.poll(temporaryFiles).toEqual(atFirst)

  const planted = [token, '滤芯半年一换', job.question, ...saidBy(sites, job, 'qwen').lines]
  const places = {
    output: client.output,
    'error logs': JSON.stringify([...store.errorLogs.values()]),
    'device reports': JSON.stringify([...store.devices.values()].map(({ activity }) => activity)),
    ...Object.fromEntries(
      filesIn(join(profile, PROFILE)).map((file) => [file, readFileSync(file, 'utf8')]),
    ),
  }
  const leaks = Object.entries(places).flatMap(([place, text]) =>
    planted.filter((secret) => text.includes(secret)).map((secret) => `${place}: ${secret}`),
  )
  // The console keeps its own token there.
  expect(leaks.filter((leak) => !(leak.includes('Local Storage') && leak.endsWith(token)))).toEqual(
    [],
  )

  const release = { installer: installer(), version: '0.2.0', revision: NEW }
  await publishRelease(store, 'linux-x64-appimage', release)
  await waitFor('the control channel', () => control.isConnected(DEMO_IDS.client))
  await order(service, 'update-client')
  await updated(installation)
})
