import { expect, test, vi } from 'vitest'
import { startSites } from '../../../../../sites/server.ts'
import { prepareWindows } from '../../../accounts/window-testing.ts'
import type { RuntimeContext } from '../../adapter-contract.ts'
import {
  cookie,
  EDITOR,
  failure,
  inPage,
  openAt,
  scriptedState,
  setState,
  smallSite,
  type TestOptions,
} from '../testing.ts'
import type { PublishingWindow } from '../window-contract.ts'

const site = smallSite()
prepareWindows(() => startSites([site]))

const BUTTON = `<button style="position:fixed;left:100px;top:200px;width:40px;height:20px"
  onclick="clicks.push([event.isTrusted, event.clientX, event.clientY])">发布</button>
  <script>clicks = []</script>`

/** Answers a target command with the button's box and whatever the input overrides. */
const TARGET = `function (name, input) {
  const { x, y, width, height } = document.querySelector('button').getBoundingClientRect()
  return { ready: true, hitTest: true, action: 'submit', step: 'primary', target: { x, y, width, height }, ...input }
}`

function openEditor(context?: RuntimeContext, options: TestOptions = {}, address = EDITOR) {
  site.pages.set(address, BUTTON)
  const pageScripts = scriptedState(options.platformKey ?? 'zhihu', context)
  return openAt(address, { commandFunction: TARGET, pageScripts, ...options })
}

/** A busy machine may need more than one try to paint. */
function click(browser: PublishingWindow, input?: object) {
  return vi.waitUntil(async () => {
    const result = await browser.clickCommand('submit-target', input)
    return (result.clicked || result.reason !== 'input-not-ready') && result
  })
}

const clicksOf = (browser: PublishingWindow) => inPage(browser, 'clicks')

test('a click is trusted, single, and goes where the control is after the window took the focus', async () => {
  const browser = await openEditor(undefined, { show: false })
  await browser.command('submit-target')
  await inPage(browser, `document.querySelector('button').style.left = '300px'`)
  expect(await click(browser, { hitTest: false })).toEqual({
    clicked: false,
    reason: 'target-unavailable',
  })
  expect(await click(browser)).toEqual({ clicked: true, action: 'submit', step: 'primary' })
  await expect.poll(() => clicksOf(browser)).toEqual([[true, 320, 210]])
})

test('a control under a dialog that still fades is clicked once it is free', async () => {
  const fading = `if (Date.now() < (globalThis.freeAt ??= Date.now() + 200)) return { reason: 'obscured' }`
  const commandFunction = TARGET.replace('{', `{ ${fading}`)
  const browser = await openEditor(undefined, { show: false, commandFunction })
  expect(await click(browser)).toMatchObject({ clicked: true })
})

test("another platform's command is refused before anything happens", async () => {
  const beforeCommand = vi.fn()
  const browser = await openEditor({ beforeCommand }, { show: false })
  expect(await browser.clickCommand('confirmation-target')).toEqual({
    clicked: false,
    reason: 'command',
  })
  expect([beforeCommand.mock.calls, browser.hasBeenShown()]).toEqual([[], false])
})

test('nothing is clicked where no input can leave the host, and the keyboard stays with the user', async () => {
  const [browser, other] = [await openEditor(), await openEditor()]
  other.window.focus()
  expect(await click(browser)).toMatchObject({ clicked: true })
  expect([other.window.isFocused(), browser.window.isFocused()]).toEqual([true, false])
  vi.spyOn(browser.window.webContents.debugger, 'isAttached').mockReturnValue(false)
  vi.spyOn(browser.window.webContents.debugger, 'attach').mockReturnValue()
  expect(await browser.clickCommand('submit-target')).toEqual({
    clicked: false,
    reason: 'input-not-ready',
  })
})

test('a command waits while a person is needed, and takes the input slot back before it runs', async () => {
  const heard: unknown[] = []
  const hear = (news: unknown) => void heard.push(news)
  const beforeCommand = ({ isLook }: { isLook: boolean }) => hear(isLook ? 'look' : 'write')
  const onExternalState = vi.fn()
  const browser = await openEditor({ beforeCommand, onVerification: hear, onExternalState })
  await setState(browser, { state: 'verification' })
  const fill = browser.command('fill').then(() => hear('filled'))
  await vi.waitFor(() => expect(onExternalState).toHaveBeenCalledWith('verification'))
  expect(await browser.command('guard')).toMatchObject({ ready: true })
  await setState(browser, { state: 'normal' })
  await fill
  expect(heard).toEqual(['write', true, 'look', false, 'write', 'filled'])
})

test.each<[string, (browser: PublishingWindow) => Promise<unknown>]>([
  ['a publish click', click],
  ['the intent of this guard', (browser) => browser.command('intent', { nonce: 'n' })],
])("after %s, the platform's verdict is this article's", async (_what, submit) => {
  const browser = await openEditor({ isAuthorized: () => true })
  await setState(browser, { state: 'review-rejected', evidence: 'submission-result' })
  await browser.command('intent')
  await browser.command('check')
  await submit(browser)
  await expect(browser.command('check')).rejects.toEqual(failure('ZH_PLATFORM_REVIEW_REJECTED'))
})

test('nothing is written, clicked or exported once another account is signed in', async () => {
  const host = 'mp.weixin.qq.com'
  const options = {
    platformKey: 'wechat_mp',
    cookies: [cookie('bizuin', '1', `.${host}`)],
  } as const
  const browser = await openEditor({ beforeCommand: () => {} }, options, `https://${host}/`)
  expect(await browser.verifiedSessionCookies()).toMatchObject([{ name: 'bizuin', value: '1' }])
  await browser.window.webContents.session.cookies.set({
    ...cookie('bizuin', '2', host),
    url: `https://${host}/`,
  })

  const changed = failure('PUBLISH_ACCOUNT_SESSION_CHANGED')
  await expect(browser.command('fill')).rejects.toEqual(changed)
  await expect(browser.command('guard', { allowConfirm: true })).rejects.toEqual(changed)
  await expect(browser.command('guard', { allowPreview: true })).rejects.toEqual(changed)
  await expect(browser.clickCommand('submit-target')).rejects.toEqual(changed)
  await expect(browser.verifiedSessionCookies()).rejects.toEqual(changed)
  expect(await browser.command('guard', { allowConfirm: false })).toMatchObject({ ready: true })
  expect(await clicksOf(browser)).toEqual([])
})

test('cookies are no login while the editor is not ready', async () => {
  const browser = await openAt(EDITOR, {
    cookies: [cookie('z_c0', '1', '.zhihu.com')],
    commandFunction: 'function () { return { ready: false } }',
  })
  expect(await browser.verifiedSessionCookies()).toBeUndefined()
})
