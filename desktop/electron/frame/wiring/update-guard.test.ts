import type { IpcMainInvokeEvent } from 'electron'
import { expect, test } from 'vitest'
import { NativeWork } from './native-work.ts'
import { guardChannels, type ChannelRegistrar } from './update-guard.ts'
import { UpdateHost } from './update-host.ts'
import type { PublishingWork } from './work-services.ts'

test('a call holds updates back while it lasts, and gets nowhere while one installs', async () => {
  let windows = 1
  let installing = false
  const work = new NativeWork(() => windows)
  const handlers = new Map<string, (event: IpcMainInvokeEvent, value: unknown) => unknown>()
  const ipc: ChannelRegistrar = {
    handle: (channel, listener) => void handlers.set(channel, listener),
    removeHandler: (channel) => void handlers.delete(channel),
  }
  const refusal = { ok: false, code: 'UPDATE_INSTALLING' }
  const guarded = guardChannels(ipc, {
    work,
    isInstalling: () => installing,
    refuse: () => refusal,
  })
  let reply: (value: string) => void = () => {}
  guarded.handle('vyr:auth', () => new Promise((resolve) => (reply = resolve)))

  const call = handlers.get('vyr:auth')?.({} as IpcMainInvokeEvent, {})
  expect(work.blockReason()).toBe('native-work')
  windows = 2
  expect(work.blockReason()).toBe('platform-window')
  work.blocks.push({ reason: 'publishing', busy: () => true })
  expect(work.blockReason()).toBe('publishing')
  reply('done')
  expect(await call).toBe('done')
  expect(work.operations.size).toBe(0)

  installing = true
  expect(handlers.get('vyr:auth')?.({} as IpcMainInvokeEvent, {})).toBe(refusal)
})

test.each([
  ['nothing is open', 1, [], false],
  ['the queue looks for something to do', 1, ['looking'], false],
  ['a window is left open meanwhile', 2, ['looking'], true],
  ['other work will end by itself', 2, ['working'], false],
  ['a task waits beside other work', 2, ['working', 'waiting'], true],
])('whether only people hold an update up when %s', (_what, windows, states, isHeldUp) => {
  const work = new NativeWork(() => windows)
  for (const state of states) {
    work.blocks.push({
      reason: 'publishing',
      busy: () => true,
      isAtWork: () => state !== 'looking',
      isHeldUp: () => state === 'waiting',
    })
  }
  expect(work.isHeldUp).toBe(isHeldUp)
})

test('only what was stopped completely is let go again', async () => {
  const events: string[] = []
  let failing = true
  const publishing = {
    drain: async () => {
      if (failing) throw new Error('plans not saved')
    },
    releaseUpdate: () => events.push('released'),
  } as unknown as PublishingWork
  const host = new UpdateHost({
    services: () => ({
      platformAuth: { busy: () => false },
      nativeOperations: new Set(),
      closeWindows: () => events.push('windows closed'),
    }),
    publishing: () => publishing,
    monitoring: () => undefined,
  })
  await expect(host.prepare()).rejects.toThrow('plans not saved')
  host.release()
  expect(events).toEqual(['windows closed'])
  failing = false
  await host.prepare()
  host.release()
  expect(events).toEqual(['windows closed', 'windows closed', 'released'])
})
