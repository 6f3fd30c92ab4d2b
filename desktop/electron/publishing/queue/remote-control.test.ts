import type { WebContents } from 'electron'
import { expect, test } from 'vitest'
import { registerPublishingBridge } from '../channel/publishing-bridge.ts'
import { OWNER, publishingScene, refusal } from '../testing.ts'
import { startQueueHost } from './testing.ts'

test('the service starts and pauses the queue through the channel, and hears how it does', async () => {
  const scene = await publishingScene()
  const host = startQueueHost(scene)
  const sender = { id: 1, mainFrame: { url: 'vyr://app/' }, isDestroyed: () => false }
  const channel = registerPublishingBridge({
    ...host,
    ipc: { handle() {}, removeHandler() {} },
    allowedSenders: new Set([sender.id]),
    devUrl: '',
    apiBase: host.context.apiBase,
    resolveSender: () => sender as unknown as WebContents,
  })
  const { signal } = new AbortController()
  const command = {
    ownerId: OWNER,
    token: scene.token,
    commandId: 'c',
    signal,
    sessionSignal: signal,
  }
  const order = (kind: string) => channel.control(kind, sender.id, command)

  const first = await scene.addTask()
  expect(await order('start-publishing')).toBe(true)
  await host.tick()
  expect(channel.health(sender.id, OWNER)).toEqual({
    enabled: true,
    mode: 'automatic',
    busy: false,
    waitingCount: 0,
    lastTaskId: first.id,
  })

  const second = await scene.addTask()
  expect(await order('pause-publishing')).toBe(true)
  scene.service.store.accounts.get(OWNER)!.manualPublishConfirm = true
  const start = order('start-publishing')
  await expect(start).rejects.toEqual(refusal('PUBLISH_MANUAL_CONFIRM_REQUIRED'))
  await host.tick()
  expect([first.status, second.status]).toEqual(['published', 'queued'])
})
