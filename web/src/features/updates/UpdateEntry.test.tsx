import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import type { BridgeReply } from '#bridge/channel.ts'
import { button, clickTwice } from '../testing/page-steps.tsx'
import { UpdateEntry } from './UpdateEntry.tsx'

afterEach(() => vi.unstubAllGlobals())

const READY = { status: 'ready', installedVersion: '1.8.2', release: { version: '1.9.0' } }

function stubHost(snapshot: object) {
  const host = {
    snapshot,
    install: vi.fn<() => Promise<BridgeReply<unknown>>>(),
    status: async () => ({ ok: true, data: host.snapshot }),
  }
  vi.stubGlobal('vyrDesktop', { updates: host })
  return host
}

const openDialog = () => page.getByRole('button', { name: '客户端版本' }).click()

test('a browser has no client to update', async () => {
  const { container } = await render(<UpdateEntry />)
  expect(container.innerHTML).toBe('')
})

test('a ready update can be installed as soon as nothing is in its way', async () => {
  const host = stubHost({ ...READY, blockedReason: 'publishing' })
  await render(<UpdateEntry />)
  await openDialog()
  await expect.element(button('等待发布结束')).toBeDisabled()
  host.snapshot = READY
  await expect.element(button('安装更新')).toBeEnabled()
})

test('a refused installation says why, and two clicks ask once', async () => {
  const host = stubHost(READY)
  let refuse = (_reply: BridgeReply<unknown>) => {}
  host.install.mockImplementation(() => new Promise((resolve) => (refuse = resolve)))
  await render(<UpdateEntry />)
  await openDialog()
  await clickTwice(button('安装更新'))
  await expect.element(button('准备安装…')).toBeDisabled()
  expect(host.install).toHaveBeenCalledTimes(1)

  refuse({ ok: false, code: 'UPDATE_FAILED', message: '更新操作未完成，请重试' })
  await expect.element(page.getByRole('alert')).toHaveTextContent('更新操作未完成，请重试')
  await expect.element(button('安装更新')).toBeEnabled()
})
