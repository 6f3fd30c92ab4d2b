/*
 * Drives the update bridge through a fake `ipc` that keeps the registered handler, so requests can
 * be sent without Electron. The tests check which updater method each action reaches, what the
 * replies contain, and that strangers, malformed requests and failures each get their own code and
 * message.
 */
import type { IpcMainInvokeEvent } from 'electron'
import { expect, test, vi } from 'vitest'
import type { UpdateSnapshot } from '#bridge/update-channel.ts'
import { registerUpdateBridge } from './update-bridge.ts'

const snapshot = { status: 'idle' } as UpdateSnapshot
const frame = { url: 'vyr://app/login' }
/**
 * Sender 1 is in `allowedSenders`, and `senderFrame` is the very object in `mainFrame`, so the
 * request comes from the page's top frame. The name hides the global `console` in this module.
 */
const console = { sender: { id: 1, mainFrame: frame }, senderFrame: frame }

function open() {
  let handler: ((event: IpcMainInvokeEvent, request: unknown) => Promise<unknown>) | undefined
  const updater = {
    snapshot: vi.fn<() => UpdateSnapshot>(() => snapshot),
    check: vi.fn<() => Promise<UpdateSnapshot>>(async () => snapshot),
    offer: vi.fn<() => Promise<UpdateSnapshot>>(async () => snapshot),
    dispose: vi.fn<() => void>(),
  }
  const bridge = registerUpdateBridge({
    ipc: {
      handle: (_channel, listener) => (handler = listener as typeof handler),
      removeHandler: () => (handler = undefined),
    },
    allowedSenders: new Set([1]),
    devUrl: undefined,
    updater,
    publishingScripts: async () => ({ enabled: true, blocked: false, packs: [] }),
  })
  const call = (request: unknown, from: unknown = console) =>
    handler?.(from as IpcMainInvokeEvent, request)
  return { updater, bridge, call }
}

test('the console reads the updater and asks it to check and to install, without a login', async () => {
  const { updater, bridge, call } = open()
  const publishingScripts = { enabled: true, blocked: false, packs: [] }
  const reply = { ok: true, data: { status: 'idle', publishingScripts } }
  expect(await call({ action: 'status' })).toEqual(reply)
  expect(await call({ action: 'check' })).toEqual(reply)
  // Called once although 'status' was asked for as well: reading the status starts no check.
  expect(updater.check).toHaveBeenCalledExactlyOnceWith({ trigger: 'manual' })
  expect(await call({ action: 'install' })).toEqual(reply)
  expect(updater.offer).toHaveBeenCalledOnce()
  bridge.dispose()
  expect(updater.dispose).toHaveBeenCalledOnce()
  // Not awaited on purpose: with the handler removed, `call` returns plain undefined instead of a
  // promise.
  expect(call({ action: 'status' })).toBeUndefined()
})

test('every refusal is told in its own words', async () => {
  const { updater, call } = open()
  const stranger = { ...console, sender: { id: 2, mainFrame: frame } }
  expect(await call({ action: 'install' }, stranger)).toEqual({
    ok: false,
    code: 'UPDATE_FORBIDDEN',
    message: '此页面不能操作客户端更新',
  })
  // Covers a non-object, an array, an unknown action, and a known action with an extra key, which
  // is refused rather than ignored.
  for (const request of [null, [], { action: 'launch' }, { action: 'status', token: 'x' }]) {
    expect(await call(request)).toMatchObject({ code: 'UPDATE_INVALID', message: '更新操作无效' })
  }
  // The error text holds a local path. The reply must carry only the fixed message, so that such
  // details don't reach the page.
  updater.offer.mockRejectedValue(new Error('/home/user/updates'))
  expect(await call({ action: 'install' })).toEqual({
    ok: false,
    code: 'UPDATE_FAILED',
    message: '更新操作未完成，请重试',
  })
})
