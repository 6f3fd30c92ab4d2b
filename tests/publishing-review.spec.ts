import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { DEMO_IDS } from '../service/seed/accounts.ts'
import { bindAccount } from './client/accounts.ts'
import { expect, test } from './client/fixtures.ts'

test('a review outlives a crash under its lease, and closing it gives the task back', async ({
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
  expect(await second.ask('publishing', 'prepare', task.id)).toMatchObject({ canApprove: true })
  expect(await second.ask('publishing', 'close', task.id)).toMatchObject({ phase: 'stopped' })
  expect(task).toMatchObject({ status: 'failed', attempt: 1 })

  await expect.poll(() => control.isConnected(DEMO_IDS.client)).toBe(true)
  const { id } = await control.send(DEMO_IDS.client, 'collect-publishing-scenes')
  await expect.poll(() => store.deviceCommands.get(id)?.status).toBe('completed')
})
