import { join } from 'node:path'
import type { DemoService } from '../../service/app.ts'
import { publishRelease } from '../../service/families/desktop/desktop-updates.ts'
import { DEMO_IDS } from '../../service/seed/accounts.ts'
import type { Client } from '../client/client.ts'
import { MINUTE } from '../client/clock.ts'
import { expect } from '../client/fixtures.ts'
import {
  addJob,
  awaitCheckpoint,
  awaitRun,
  clearOpenJobs,
  countSends,
  readStoredRun,
  resultsAtService,
  saidBy,
  signInToEngines,
} from '../client/monitoring.ts'
import { installer, NEW, order, test, told, updated } from '../client/update-fixtures.ts'
import { waitFor } from '../client/wait.ts'

const PATIENT = { timeout: 2 * MINUTE }

test.skip(process.platform !== 'linux', 'AppImages run on Linux')

test('a question that the service has ordered outlasts a sign-out and an update', async ({
  service,
  sites,
  startInstalled,
  installation,
}) => {
  test.setTimeout(8 * MINUTE)
  const { store, faults } = service
  clearOpenJobs(service)
  const job = addJob(service, ['qwen'])
  const first = await startInstalled()
  await first.enter('client')
  await signInToEngines(first, job.engines)

  await test.step('forged calls begin nothing', async () => {
    const preload = join(installation.folder, 'dist/desktop/preload.cjs')
    expect(await forgeCalls(first, preload, job.id)).toEqual([
      'UNTRUSTED_RENDERER',
      'UNTRUSTED_RENDERER',
    ])
    await expect(first.ask('monitorTraining', 'engines')).rejects.toThrow('OPERATOR_REQUIRED')
    expect(job.status).toBe('queued')
  })

  sites.engines.qwen.troubles.add('endless-answer')
  const outcome = await command(service, 'start-monitoring', { jobId: job.id, engines: ['qwen'] })

  await test.step('the service follows the run, and is sent its scene', async () => {
    await awaitCheckpoint(first, job, 'qwen')
    await expect
      .poll(await command(service, 'collect-monitor-scenes'), PATIENT)
      .toMatchObject({ status: 'completed', scenes: 1 })
    await expect
      .poll(() => [...store.errorLogs.values()].map(({ logContent }) => logContent), PATIENT)
      .toContainEqual(expect.stringContaining('MONITOR_SCENE_SNAPSHOT'))
    await expect
      .poll(() => [...store.devices.values()].findLast((one) => one.activity)?.activity)
      .toMatchObject({ monitorControl: { activeJobId: job.id, activeEngine: 'qwen' } })
  })

  await test.step('signing out ends the run, and signing in takes it up', async () => {
    await first.click({ role: 'button', name: '退出登录' })
    await expect.poll(() => first.windows()).toHaveLength(1)
    await waitFor('the line to end', () => !service.control.isConnected(DEMO_IDS.client))
    // A run that is held here is sure to be at work when the update comes.
    const until = new Promise<void>(() => {})
    sites.faults.add('GET www.qianwen.com/*', { kind: 'held', until }, Infinity)
    await first.enter('client')
    await awaitRun(first, job, ({ busy, engine }) => busy && engine === 'qwen')
  })

  await test.step('an ordered update waits for the run, and a forced one ends it', async () => {
    const release = { installer: installer(), version: '0.2.0', revision: NEW }
    await publishRelease(store, 'linux-x64-appimage', release)
    await waitFor('the control channel', () => service.control.isConnected(DEMO_IDS.client))
    await order(service, 'update-client')
    await expect
      .poll(() => told(service))
      .toMatchObject({ status: 'waiting', blockedReason: 'monitoring' })
    await order(service, 'force-update-client')
    await updated(installation)
    await first.stop()
  })

  await test.step('the next client reads the answer', async () => {
    store.updatePolicy.enabled = false
    sites.faults.clear()
    sites.engines.qwen.recover()
    // Without its jobs the client can't go on before the record has been looked at.
    faults.add('POST /api/desktop/monitor-tasks/list', { kind: 'refused', status: 503 }, Infinity)
    const client = await startInstalled()
    await client.enter('client')
    expect(await readStoredRun(client, job)).toMatchObject({
      phase: 'interrupted',
      code: 'MONITOR_CANCELLED',
    })
    faults.clear()
    await expect.poll(outcome, PATIENT).toMatchObject({ status: 'completed' })
    expect(resultsAtService(service, job)).toEqual({ qwen: saidBy(sites, job, 'qwen') })
    expect(countSends(sites, job)).toEqual({ qwen: 1 })
  })
})

/** Has a command admitted. Answers a look at what the client has reported of its work. */
async function command({ control, store }: DemoService, kind: string, monitor?: unknown) {
  await waitFor('the control channel', () => control.isConnected(DEMO_IDS.client))
  const { id, status } = await control.send(DEMO_IDS.client, kind, { monitor })
  expect(status).toBe('completed')
  return () => store.deviceCommands.get(id)?.operation
}

/** The codes that both channels give another window with the console's page, bridge and token. */
async function forgeCalls(client: Client, preload: string, jobId: string): Promise<unknown> {
  const token = await client.page<string>(`localStorage.getItem('vyr_token')`)
  const calls = `Promise.all([
    vyrDesktop.monitor.start('${token}', '', '${jobId}'),
    vyrDesktop.monitorTraining.engines('${token}'),
  ]).then((replies) => replies.map(({ code }) => code))`
  return client.evaluate(
    async ({ BrowserWindow }, { code, ...webPreferences }) => {
      const window = new BrowserWindow({ show: false, webPreferences })
      await window.loadURL('vyr://app/share/monitor/none')
      const codes: unknown = await window.webContents.executeJavaScript(code)
      window.destroy()
      return codes
    },
    { preload, code: calls },
  )
}
