import { beforeEach, expect, test, vi } from 'vitest'
import type { PlatformAccountRow } from '#bridge/platform-auth-channel.ts'
import type { PlatformKey } from '#bridge/platforms.ts'
import { plainEncryption, temporaryFolder } from '../../core/testing.ts'
import { CredentialVault } from '../vault/credential-vault.ts'
import type { PlatformPageInput } from './platform-page-window.ts'
import type { PagePurpose } from './page-addresses.ts'
import { PlatformPublishPages } from './platform-publish-pages.ts'
import { storedLogin } from '../testing.ts'

let root: string
beforeEach(() => {
  root = temporaryFolder()
})

const row = (platformKey: PlatformKey, status: PlatformAccountRow['status'] = 'active') =>
  ({
    id: 'row-1',
    accountId: 'account-1',
    platformKey,
    accountName: '示例净水',
    status,
    bound: status === 'active',
  }) as PlatformAccountRow
const SCOPE = { id: 'scope-1', ownerId: 'owner' }

/** A user with one stored login, and windows that only remember how they were opened. */
async function account(platformKey: PlatformKey, { pendingSync = false } = {}) {
  const vault = new CredentialVault({ root, encryption: plainEncryption })
  const bind = (value = '7') =>
    vault.save('owner', {
      accountId: 'account-1',
      platformKey,
      accountName: '示例净水',
      cookies: storedLogin(platformKey).map((cookie) =>
        cookie.name === 'bizuin' ? cookie : { ...cookie, value },
      ),
      verifiedAt: new Date().toISOString(),
      pendingSync: pendingSync ? { id: 'sync-1' } : null,
    })
  await bind()
  const windows: (PlatformPageInput & { focused: number })[] = []
  const opening = vi.fn<() => Promise<void>>(async () => {})
  const pages = new PlatformPublishPages({
    vault,
    async createWindow(input) {
      const window = { ...input, focused: 0 }
      windows.push(window)
      await opening()
      return {
        destination: 'management',
        focus: () => {
          window.focused++
        },
        close: async () => {},
      }
    },
  })
  const open = (purpose?: PagePurpose, scope = SCOPE) =>
    pages.open(scope, row(platformKey), () => {}, { purpose })
  return { vault, bind, pages, windows, opening, open }
}

test('an account has one window for each purpose, whoever asks for it and when', async () => {
  const { windows, open } = await account('csdn')
  const answers = await Promise.all([open(), open()])
  expect(answers.map(({ reused }) => reused)).toEqual([false, true])
  expect(await open()).toEqual({ rowId: 'row-1', platformKey: 'csdn', reused: true })
  expect(await open('drafts')).toMatchObject({ reused: false, destination: 'management' })
  expect(windows.map(({ purpose, focused }) => [purpose, focused])).toEqual([
    ['editor', 3],
    ['drafts', 1],
  ])

  windows[0]!.onClosed?.()
  expect(await open()).toMatchObject({ reused: false })
})

test('a renewed login gets a window of its own, and unsaved work keeps the old one', async () => {
  const { bind, pages, windows, open } = await account('csdn')
  await open()
  await bind('renewed')
  expect(await open()).toMatchObject({ reused: false })
  expect(windows.map(({ signal }) => signal.aborted)).toEqual([false, false])
  pages.revoke(SCOPE.id)
  expect(windows.map(({ signal }) => signal.aborted)).toEqual([true, true])
})

test('an account that is let go takes its windows along, also one that just opens', async () => {
  const { vault, pages, windows, opening, open } = await account('csdn')
  await open()
  await open('editor', { id: 'scope-2', ownerId: 'owner' })
  opening.mockImplementationOnce(async () => pages.closeAccount('owner', 'account-1'))
  await expect(open('drafts')).rejects.toMatchObject({
    code: 'SESSION_CHANGED',
    message: '发布页已关闭或登录状态已变化，请重新打开',
  })
  expect(windows.map(({ signal }) => signal.aborted)).toEqual([true, true, true])

  const read = vi.spyOn(vault, 'read').mockImplementationOnce(async (...ids) => {
    pages.closeAccount('owner', 'account-1')
    read.mockRestore()
    return vault.read(...ids)
  })
  await expect(open()).rejects.toMatchObject({ code: 'SESSION_CHANGED' })
  expect(await open()).toMatchObject({ reused: false })
})

test('a login that the user renews in the newest window is kept, and known there', async () => {
  const { vault, windows, open } = await account('wechat_mp')
  await open()
  const renew = (index: number, value: string) =>
    windows[index]!.onSessionCookies!(
      storedLogin('wechat_mp').map((cookie) =>
        cookie.name === 'bizuin' ? cookie : { ...cookie, value },
      ),
      () => {},
    )
  await renew(0, 'first')
  await renew(0, 'second')
  expect(await open()).toMatchObject({ reused: true })

  await open('management')
  await renew(1, 'third') // another purpose, the same account
  await expect(renew(0, 'stale')).rejects.toMatchObject({
    code: 'CREDENTIAL_CHANGED',
    message: '账号登录已更新，未覆盖新的登录凭证，请重新打开发布页',
  })
  expect(await open()).toMatchObject({ reused: false })
  await expect(renew(0, 'late')).rejects.toMatchObject({
    code: 'CREDENTIAL_CHANGED',
    message: '已有新登录窗口，未覆盖当前登录凭证',
  })
  expect(JSON.stringify(await vault.read('owner', 'account-1'))).toContain('third')
})

test('what cannot be opened is refused before any window', async () => {
  const { vault, pages, windows, open } = await account('zhihu', { pendingSync: true })
  await expect(open('qualification')).rejects.toMatchObject({ message: '平台页面用途无效' })
  await expect(open()).rejects.toMatchObject({ code: 'ACCOUNT_CHANGED' })
  const refused = (shown: PlatformAccountRow) => pages.open(SCOPE, shown, () => {})
  await expect(refused(row('zhihu', 'expired'))).rejects.toMatchObject({ code: 'ACCOUNT_EXPIRED' })
  await expect(refused(row('csdn'))).rejects.toMatchObject({ code: 'PLATFORM_MISMATCH' })
  await vault.remove('owner', 'account-1')
  await expect(open()).rejects.toMatchObject({ code: 'CREDENTIAL_MISSING' })
  expect(windows).toEqual([])
})
