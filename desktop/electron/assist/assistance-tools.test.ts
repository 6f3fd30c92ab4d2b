import { BrowserWindow, nativeImage, type WebContents } from 'electron'
import { expect, test, vi } from 'vitest'
import { startSites } from '../../../sites/server.ts'
import { createPlatformAuthWindow } from '../accounts/binding/platform-auth-window.ts'
import { htmlReply, prepareWindows } from '../accounts/window-testing.ts'
import type { ConsultOptions } from './ai-assist-executor.ts'
import type { CapturablePage } from './ai-assist-snapshot.ts'
import { ASSISTANCE_TOOLS } from './assistance-tools.ts'
import { clicks, scriptedService } from './testing.ts'

let markup = ''
prepareWindows(() => startSites([{ hosts: ['mp.csdn.net'], fetch: async () => htmlReply(markup) }]))

async function openLogin(body: string, service: ReturnType<typeof scriptedService>) {
  markup = `<!doctype html><body style="background: white">${body}`
  const handle = await createPlatformAuthWindow(
    {
      createInspector: () => undefined,
      readProfileName: async () => undefined,
      observePage: () => ({ snapshot: () => ({}) }),
      assistance: ASSISTANCE_TOOLS,
    },
    { platformKey: 'csdn', aiAssistTaskId: 'check', ...service },
  )
  const page = BrowserWindow.getAllWindows()[0]!.webContents
  await vi.waitFor(() => {
    expect([page.getURL(), page.isLoadingMainFrame()]).toEqual(['https://mp.csdn.net/', false])
  })
  return { handle, page }
}

const SECRETS = ['13812345678', 'mail.example', 'abc.def-123', '机密']

const PRIVATE_PAGE = `
  <input value="机密标题"><textarea>机密摘要</textarea>
  <div contenteditable="true"><p>机密 2026-01-02</p><a href="/机密/secret-draft" title="机密">链接</a>
    <div contenteditable="false"><button aria-label="机密配图">机密图注</button></div></div>
  <div style="width: 300px">2026-01-02 <span contenteditable="true">机密草稿</span></div>
  <iframe srcdoc="<body contenteditable>机密正文"></iframe>
  <button>账号 13812345678</button><button aria-label="li@mail.example">我</button>
  <input placeholder="13812345678"><button>Bearer abc.def-123</button>
  <a href="/user/13812345678?token=abc.def-123">主页</a><a href="/user/li%40mail.example">邮箱</a>`

test('what the user has written, and what identifies them, is in no text of a request', async () => {
  const service = scriptedService()
  const { page } = await openLogin(PRIVATE_PAGE, service)
  await consult(service, page, { includeScreenshot: false })
  const sent = JSON.stringify(service.requests)
  expect([...SECRETS, 'secret-draft'].filter((secret) => sent.includes(secret))).toEqual([])
  expect(service.requests[0]?.nodes.map(({ text }) => text)).toEqual(
    expect.arrayContaining(['[已填 len=4]', '[可编辑内容 len=4]', '账号 [PHONE]', '2026-01-02']),
  )
})

const at = (left: number) =>
  `position: fixed; top: 100px; left: ${left}px; width: 80px; height: 80px`
const SENSITIVE_PAGE = `<button>登录</button>
  <input type="password" style="${at(0)}"><div class="Captcha-box" style="${at(100)}"></div>
  <img id="qrcode" style="${at(200)}"><canvas style="${at(300)}"></canvas>
  <iframe style="${at(500)}" srcdoc="<input type=password style='width: 60px; height: 60px'>"></iframe>`

/** One more challenge appears after the skeleton was taken. */
function withLateChallenge(page: WebContents): CapturablePage {
  const challenge = JSON.stringify(`<div class="geetest" style="${at(600)}"></div>`)
  return {
    executeJavaScriptInIsolatedWorld: page.executeJavaScriptInIsolatedWorld.bind(page),
    async capturePage() {
      await page.executeJavaScript(`document.body.insertAdjacentHTML('beforeend', ${challenge})`)
      return page.capturePage()
    },
  }
}

test('password, challenge and QR code are black in the picture, or none is sent', async () => {
  const service = scriptedService()
  const { page } = await openLogin(SENSITIVE_PAGE, service)
  const changing = withLateChallenge(page)
  // A busy machine may miss the time for drawing.
  await expect
    .poll(() => consult(service, changing, { requireScreenshot: true }), { timeout: 40_000 })
    .toBeDefined()
  const jpeg = Buffer.from(service.requests[0]?.screenshotJpegBase64 ?? '', 'base64')
  const picture = nativeImage.createFromBuffer(jpeg)
  const pixels = picture.toBitmap()
  const isBlack = (x: number) => pixels[(140 * picture.getSize().width + x) * 4]! < 20
  expect([40, 140, 240, 340, 440, 540, 640].filter((x) => !isBlack(x))).toEqual([440])

  const breakDrawing = [{ code: 'void (globalThis.createImageBitmap = undefined)' }]
  await page.executeJavaScriptInIsolatedWorld(1001, breakDrawing)
  await consult(service, page)
  expect(service.requests[1]).not.toHaveProperty('screenshotJpegBase64')
})

const GUIDE = `<div class="new-guide" onclick="window.clicked = event.isTrusted && event.target.innerText">
  <button>开始使用</button><button>注销账号</button><button>登录</button></div>`

test.each([
  ['开始使用', 'acted', '开始使用'],
  ['注销账号', 'uncertain', undefined],
  ['登录', 'uncertain', undefined],
])('a login check that is told to click %s ends %s', async (label, kind, clicked) => {
  const { handle, page } = await openLogin(
    GUIDE,
    scriptedService({ 'dismiss-modal': clicks(label) }),
  )
  expect(await handle.assistLoginCheck?.()).toMatchObject({ kind })
  await expect.poll(() => page.executeJavaScript('window.clicked')).toBe(clicked)
})

function consult(
  { aiAssistRequest: requestAiAssist }: ReturnType<typeof scriptedService>,
  pageHandle: CapturablePage,
  options: Partial<ConsultOptions> = {},
) {
  const identity = { channel: 'publishing', targetKey: 'csdn', taskId: 'task' } as const
  const session = ASSISTANCE_TOOLS.createSession({ ...identity, requestAiAssist })
  return session.consult({ stage: 'locate-editor', pageHandle, ...options })
}
