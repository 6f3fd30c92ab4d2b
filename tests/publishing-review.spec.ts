import { readdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { DEMO_IDS } from '../service/seed/accounts.ts'
import { bindAccount } from './client/accounts.ts'
import { expect, test } from './client/fixtures.ts'
import { addTask } from './client/publishing.ts'

test('a review that a crash cut short is given back, and so is one that is closed', async ({
  startSignedIn,
  service: { store, control },
  profile,
}) => {
  const first = await startSignedIn()
  const { id: platformAccountId, accountId } = await bindAccount(first, 'zhihu')
  const task = [...store.publishTasks.values()].find(
    ({ status, mode }) => status === 'queued' && mode === 'queue',
  )!
  Object.assign(task, { platformKey: 'zhihu', platformAccountId, accountId })

  expect(await first.ask('publishing', 'prepare', task.id)).toMatchObject({ phase: 'review' })
  const [stored, ...others] = readdirSync(profile, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && entry.parentPath.includes('publishing-journal'))
    .map(({ parentPath, name }) => readFileSync(join(parentPath, name)))
  expect([stored?.includes(task.title), others]).toEqual([false, []])
  await first.stop('SIGKILL')

  const second = await startSignedIn()
  expect(await second.ask('publishing', 'localTasks', [task.id, 'other'])).toEqual([task.id])
  // The first call of a login sets off the report of what its predecessor left.
  await expect.poll(() => task, { timeout: 60_000 }).toMatchObject({ status: 'failed', attempt: 1 })
  expect(await second.ask('publishing', 'retry', task.id)).toMatchObject({ canApprove: true })
  expect(await second.ask('publishing', 'close', task.id)).toMatchObject({ phase: 'stopped' })
  await expect.poll(() => task).toMatchObject({ status: 'failed', attempt: 2 })

  await expect.poll(() => control.isConnected(DEMO_IDS.client)).toBe(true)
  const { id } = await control.send(DEMO_IDS.client, 'collect-publishing-scenes')
  await expect.poll(() => store.deviceCommands.get(id)?.status).toBe('completed')
})

test('forged calls claim nothing and open no window', async ({ signedIn: client, service }) => {
  const task = addTask(service, await bindAccount(client, 'zhihu'))
  const token = await client.page<string>(`localStorage.getItem('vyr_token')`)
  const call = (action: string, ...values: unknown[]) =>
    `vyrDesktop.publishing.${action}(...${JSON.stringify(values)})`

  // Another window with the console's very page, its bridge and a valid token.
  const preload = resolve('dist/desktop/preload.cjs')
  const stranger = await client.evaluate(
    async ({ BrowserWindow }, { code, ...webPreferences }) => {
      const window = new BrowserWindow({ show: false, webPreferences })
      await window.loadURL('vyr://app/login')
      const reply: unknown = await window.webContents.executeJavaScript(code)
      window.destroy()
      return reply
    },
    { preload, code: call('prepare', token, task.id) },
  )
  expect(stranger).toMatchObject({ code: 'UNTRUSTED_RENDERER' })

  service.store.accounts.get(DEMO_IDS.client)!.manualPublishConfirm = true
  const forged = [
    [call('prepare', token, `../${task.id}`), 'INVALID_REQUEST'],
    [call('prepare', token, { id: task.id }), 'INVALID_REQUEST'],
    [call('statuses', token, Array(101).fill(task.id)), 'INVALID_REQUEST'],
    [call('approve', token, task.id, { automatic: true }), 'INVALID_REQUEST'],
    [call('approve', token, task.id), 'REVIEW_REQUIRED'],
    [call('approve', token, task.id, { mode: 'automatic' }), 'PUBLISH_MANUAL_CONFIRM_REQUIRED'],
    [call('queueStart', token, { mode: 'automatic' }), 'PUBLISH_MANUAL_CONFIRM_REQUIRED'],
    [call('prepare', `${token}\r\nX-VYR-Client: web`, task.id), 'SESSION_EXPIRED'],
  ] as const
  for (const [code, refusal] of forged) {
    expect(await client.page(code), code).toMatchObject({ ok: false, code: refusal })
  }
  expect(task.row).toMatchObject({ status: 'queued', attempt: 0 })
  expect(await client.windows()).toHaveLength(1)
})
