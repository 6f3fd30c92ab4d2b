// oxlint-disable typescript/no-floating-promises -- the runner waits for its tests
import assert from 'node:assert/strict'
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, before, beforeEach, describe, test, type TestContext } from 'node:test'
import { setTimeout } from 'node:timers/promises'
import {
  BrowserWindow,
  type BrowserWindowConstructorOptions,
  type HandlerDetails,
  type WebContents,
} from 'electron'
import { until } from './until.ts'

/** What the client relies on in windows and the pages that they show. */

const server = createServer((request, response) => answer(request, response))
let origin = ''
/** The paths that were asked for since the test began. */
let visited: string[] = []

before(async () => {
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})

beforeEach(() => {
  visited = []
})

after(() => {
  server.closeAllConnections()
  server.close()
})

describe('loading', () => {
  test('is told in this order, and loadURL answers when the page has loaded', async (t) => {
    const { webContents } = open(t)
    const told = listen(webContents, [
      'did-start-loading',
      'did-start-navigation',
      'will-frame-navigate',
      'will-navigate',
      'did-frame-navigate',
      'did-navigate',
      'dom-ready',
      'did-frame-finish-load',
      'did-finish-load',
      'did-fail-load',
      'did-stop-loading',
    ])
    assert.equal(webContents.getURL(), '')
    const loaded = webContents.loadURL(`${origin}/first`)
    assert.equal(webContents.isLoadingMainFrame(), true)
    await loaded
    await until(() => !webContents.isLoading())
    assert.deepEqual(told, [
      'did-start-loading',
      'did-start-navigation',
      'did-frame-navigate',
      'did-navigate',
      'dom-ready',
      'did-frame-finish-load',
      'did-finish-load',
      'did-stop-loading',
    ])
    assert.equal(webContents.getURL(), `${origin}/first`)
    assert.equal(webContents.mainFrame.url, `${origin}/first`)
  })

  test('tells the status of an answer, also when it has no text', async (t) => {
    const { webContents } = open(t)
    const navigated = once(webContents, 'did-navigate')
    await webContents.loadURL(`${origin}/missing`)
    const [, url, status] = await navigated
    assert.deepEqual([url, status], [`${origin}/missing`, 404])
  })

  const failures: [string, () => string, object][] = [
    ['a closed connection', () => `${origin}/close`, { errno: -324, code: 'ERR_EMPTY_RESPONSE' }],
    [
      'an unknown host',
      () => 'http://nobody.invalid/',
      { errno: -105, code: 'ERR_NAME_NOT_RESOLVED' },
    ],
    ['no address', () => 'nonsense', { errno: -300, code: 'ERR_INVALID_URL' }],
    ['an answer without a page', () => `${origin}/nothing`, { errno: -2, code: 'ERR_FAILED' }],
  ]
  for (const [what, url, failure] of failures) {
    test(`fails for ${what}`, async (t) => {
      const { webContents } = open(t)
      await assert.rejects(webContents.loadURL(url()), { ...failure, url: url() })
      assert.equal(webContents.isLoading(), false)
    })
  }

  test('is aborted by the next one, whether the host or the page begins it', async (t) => {
    const { webContents } = open(t)
    const aborted = { errno: -3, code: 'ERR_ABORTED' }
    const first = webContents.loadURL(`${origin}/endless`)
    await webContents.loadURL(`${origin}/second`)
    await assert.rejects(first, aborted) // nobody had to wait for it
    const moving = page(`<script>location.href = '/third'</script><img src="/endless">`)
    await assert.rejects(webContents.loadURL(moving), aborted)
    await until(() => webContents.getURL() === `${origin}/third`)
  })

  test('leaves a page that objects only when the host insists', async (t) => {
    const window = await openPage(t)
    await window.webContents.executeJavaScript(
      `onbeforeunload = (event) => event.preventDefault(); 1`,
      true,
    )
    await assert.rejects(window.loadURL(`${origin}/second`))
    assert.equal(window.webContents.getURL(), `${origin}/first`)
    await setTimeout(100)
    window.webContents.once('will-prevent-unload', (event) => event.preventDefault())
    await window.loadURL(`${origin}/second`)
    assert.equal(window.webContents.getURL(), `${origin}/second`)
  })

  test('of a frame does not concern the page', async (t) => {
    const { webContents } = open(t)
    const failed = once(webContents, 'did-fail-load')
    await webContents.loadURL(page('<iframe src="/close"></iframe>'))
    const [, errno, , url, isMainFrame] = await failed
    assert.deepEqual([errno, url, isMainFrame], [-324, `${origin}/close`, false])
  })
})

describe('a navigation that the page begins', () => {
  const ways: [string, string][] = [
    ['a link', `document.querySelector('a').click()`],
    ['a script', `void (location.href = '/next')`],
    ['a form', `document.querySelector('form').submit()`],
  ]
  for (const [what, script] of ways) {
    test(`by ${what} never leaves when the host prevents it`, async (t) => {
      const { webContents } = open(t)
      await webContents.loadURL(
        page('<a href="/next">Next</a><form method="post" action="/next"></form>'),
      )
      const asked = new Promise((resolve) => {
        webContents.once('will-navigate', (event) => {
          event.preventDefault()
          resolve([event.url, event.isMainFrame])
        })
      })
      await webContents.executeJavaScript(`window.mark = 'old'; ${script}`, true)
      assert.deepEqual(await asked, [`${origin}/next`, true])
      await until(() => !webContents.isLoading())
      assert.equal(await webContents.executeJavaScript('window.mark'), 'old')
      assert.ok(!visited.includes('/next'))
      await webContents.executeJavaScript(script, true)
      await until(() => webContents.getURL() === `${origin}/next`)
    })
  }

  test('can be prevented in a frame, while the page goes on loading', async (t) => {
    const { webContents } = open(t)
    const asked: string[] = []
    webContents.on('will-frame-navigate', (event) => {
      asked.push(new URL(event.url).pathname)
      if (event.url.endsWith('/next')) event.preventDefault()
    })
    await webContents.loadURL(page('<iframe src="/next"></iframe><iframe src="/other"></iframe>'))
    assert.deepEqual(asked.toSorted(), ['/next', '/other'])
    assert.ok(visited.includes('/other') && !visited.includes('/next'))
  })

  test('can be prevented at a redirect, also when the host began it', async (t) => {
    const { webContents } = open(t)
    await webContents.loadURL(page('old'))
    const asked: string[] = []
    webContents.on('will-redirect', (event) => {
      asked.push(event.url)
      event.preventDefault()
    })
    await assert.rejects(webContents.loadURL(`${origin}/redirect`))
    assert.deepEqual(asked, [`${origin}/next`])
    assert.ok(!visited.includes('/next'))
    assert.equal(await webContents.executeJavaScript('document.body.textContent'), 'old')
  })

  test('is the only one that asks: loading, reloading, going back and moving in a page do not', async (t) => {
    const { webContents } = open(t)
    const told = listen(webContents, [
      'will-navigate',
      'will-frame-navigate',
      'did-navigate-in-page',
    ])
    await webContents.loadURL(`${origin}/first`)
    await webContents.loadURL(`${origin}/second`)
    assert.equal(webContents.navigationHistory.canGoBack(), true)
    for (const move of [() => webContents.reload(), () => webContents.navigationHistory.goBack()]) {
      const finished = once(webContents, 'did-finish-load')
      move()
      await finished
    }
    assert.equal(webContents.getURL(), `${origin}/first`)
    assert.equal(webContents.navigationHistory.canGoBack(), false)
    await webContents.executeJavaScript(`history.pushState(null, '', '/moved')`)
    await webContents.executeJavaScript(`void (location.hash = 'here')`)
    await until(() => webContents.getURL() === `${origin}/moved#here`)
    assert.deepEqual(told, ['did-navigate-in-page', 'did-navigate-in-page'])
  })
})

describe('a window that a page opens', () => {
  const ways: [string, string][] = [
    ['a script', `void window.open('/popup')`],
    ['a script that hides itself', `void window.open('/popup', '', 'noopener')`],
    ['a link', `document.querySelector('a').click()`],
    ['a form', `document.querySelector('form').submit()`],
  ]
  for (const [what, script] of ways) {
    test(`by ${what} is never seen when the host refuses it`, async (t) => {
      const { webContents } = open(t)
      await webContents.loadURL(
        page(`<a href="/popup" target="_blank">Popup</a>
          <form method="post" action="/popup" target="_blank"></form>`),
      )
      const asked: HandlerDetails[] = []
      webContents.setWindowOpenHandler((details) => {
        asked.push(details)
        return { action: 'deny' }
      })
      await webContents.executeJavaScript(script, true)
      assert.deepEqual(
        asked.map(({ url }) => url),
        [`${origin}/popup`],
      )
      await setTimeout(200) // a request would be on its way
      assert.equal(BrowserWindow.getAllWindows().length, 1)
      assert.ok(!visited.includes('/popup'))
      assert.equal(await webContents.executeJavaScript('1 + 1'), 2)
    })
  }

  test('opens as the host wants it, and under its guard', async (t) => {
    const parent = open(t)
    await parent.loadURL(page('opener'))
    parent.webContents.setWindowOpenHandler(() => ({
      action: 'allow',
      overrideBrowserWindowOptions: { parent, show: false, width: 480, height: 720 },
    }))
    const created = once(parent.webContents, 'did-create-window')
    await parent.webContents.executeJavaScript(`window.popup = open('/popup'); 1`, true)
    const [popup] = (await created) as [BrowserWindow]
    await until(() => popup.webContents.getURL() === `${origin}/popup`)
    await until(() => popup.webContents.getTitle() === 'Page')
    assert.equal(popup.getParentWindow(), parent)
    assert.equal(popup.webContents.session, parent.webContents.session)
    assert.equal(await popup.webContents.executeJavaScript('window.opener !== null'), true)
    assert.deepEqual(popup.getSize(), [480, 720])

    const redirected = new Promise((resolve) => {
      popup.webContents.once('will-redirect', (event) => {
        event.preventDefault()
        resolve(event.url)
      })
    })
    await parent.webContents.executeJavaScript(`void (popup.location = '/redirect')`)
    assert.equal(await redirected, `${origin}/next`)
    assert.ok(!visited.includes('/next'))

    const closed = once(popup, 'closed')
    await parent.webContents.executeJavaScript('popup.close()')
    await closed
  })
})

describe('scripts', () => {
  const values: [string, unknown][] = [
    [
      `({ list: [1, 'two', null, undefined], inner: { yes: true } })`,
      { list: [1, 'two', null, undefined], inner: { yes: true } },
    ],
    ['Promise.resolve(undefined)', undefined],
    ['new Date(86400000)', new Date(86_400_000)],
    [`new Map([['a', new Set([1])]])`, new Map([['a', new Set([1])]])],
  ]
  for (const [code, value] of values) {
    test(`answer ${code}`, async (t) => {
      const { webContents } = await openPage(t)
      assert.deepEqual(await webContents.executeJavaScript(code), value)
    })
  }

  const refused: [string, RegExp][] = [
    ['document.body', /could not be cloned/u],
    ['({ act() {} })', /could not be cloned/u],
    [`throw new Error('secret')`, /^Error: Script failed to execute/u],
    [`Promise.reject(new TypeError('no such thing'))`, /no such thing/u],
  ]
  for (const [code, message] of refused) {
    test(`refuse ${code}`, async (t) => {
      const { webContents } = await openPage(t)
      await assert.rejects(webContents.executeJavaScript(code), message)
    })
  }

  test('wait until the page has loaded', async (t) => {
    const { webContents } = open(t)
    const answered = webContents.executeJavaScript('document.readyState')
    void webContents.loadURL(`${origin}/first`)
    assert.equal(await answered, 'complete')
  })

  test('of an isolated world share the document and nothing else, until the next one', async (t) => {
    const { webContents } = await openPage(t)
    const run = (code: string) => webContents.executeJavaScriptInIsolatedWorld(1001, [{ code }])
    await webContents.executeJavaScript(`window.own = 1; document.body.title = 'shared'`)
    await run(`document.mark = 'kept'; window.theirs = 2`)
    assert.deepEqual(await run('[typeof own, document.body.title, document.mark]'), [
      'undefined',
      'shared',
      'kept',
    ])
    assert.equal(
      await webContents.executeJavaScript('typeof document.mark + typeof theirs'),
      'undefinedundefined',
    )
    await webContents.loadURL(`${origin}/second`)
    assert.equal(await run('typeof document.mark'), 'undefined')
  })
})

test('scripts of an isolated world answer what the last one ends with, once it is there', async (t) => {
  const { webContents } = await openPage(t)
  const given = await webContents.executeJavaScriptInIsolatedWorld(1001, [
    { code: 'var count = 1' },
    { code: '(async () => ({ count: count + 1, list: [null, undefined] }))()' },
  ])
  assert.deepEqual(given, { count: 2, list: [null, undefined] })
})

describe('the debugger', () => {
  test('sees the page beside this runtime, with the words of the protocol', async (t) => {
    const window = await openPage(t)
    const { debugger: client } = window.webContents
    const requests: string[] = []
    client.attach('1.3')
    client.on('message', (_event, method, params) => {
      if (method === 'Network.requestWillBeSent') requests.push(params.request.url)
    })
    await client.sendCommand('Network.enable')
    await window.webContents.executeJavaScript(`fetch('/seen').then(() => 1)`)
    assert.ok(requests.includes(`${origin}/seen`))
    await assert.rejects(client.sendCommand('Page.nothing'), {
      message: "'Page.nothing' wasn't found",
    })
    assert.throws(() => client.attach('1.3'), /already attached/u)
    const detached = once(client, 'detach')
    window.destroy()
    await detached
    assert.equal(client.isAttached(), false)
  })

  test('speaks with workers of the page under their own names', async (t) => {
    const { webContents } = await openPage(t)
    const { debugger: client } = webContents
    client.attach('1.3')
    const worker = new Promise<string>((resolve) => {
      client.on('message', (_event, method, params) => {
        if (method === 'Target.attachedToTarget') resolve(params.sessionId)
      })
    })
    await client.sendCommand('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: false,
      flatten: true,
    })
    await webContents.executeJavaScript(`window.worker = new Worker('data:text/javascript,'); 1`)
    const { result } = await client.sendCommand(
      'Runtime.evaluate',
      { expression: 'typeof importScripts' },
      await worker,
    )
    assert.equal(result.value, 'function')
  })

  test('decides who the page says it is, also in its next documents', async (t) => {
    const { webContents } = await openPage(t)
    webContents.debugger.attach('1.3')
    await webContents.debugger.sendCommand('Emulation.setUserAgentOverride', {
      userAgent: 'Plain/1',
      acceptLanguage: 'zh-CN,zh',
      platform: 'Win32',
      userAgentMetadata: {
        platform: 'Windows',
        platformVersion: '10.0.0',
        architecture: 'x86',
        model: '',
        mobile: false,
      },
    })
    await webContents.loadURL(`${origin}/second`)
    const said = `[navigator.userAgent, navigator.platform, navigator.userAgentData.platform]`
    assert.deepEqual(await webContents.executeJavaScript(said), ['Plain/1', 'Win32', 'Windows'])
  })

  test('gives a page the files that it asks its user for', async (t) => {
    const folder = mkdtempSync(join(tmpdir(), 'vyr-files-'))
    t.after(() => rmSync(folder, { recursive: true }))
    const file = join(folder, '封面.txt')
    writeFileSync(file, 'text of the file')
    const { webContents } = await openPage(t)
    const { debugger: client } = webContents
    client.attach('1.3')
    await client.sendCommand('Page.enable')
    await client.sendCommand('DOM.enable')
    await client.sendCommand('Page.setInterceptFileChooserDialog', { enabled: true })
    client.on('message', (_event, method, { backendNodeId }) => {
      if (method !== 'Page.fileChooserOpened') return
      void client.sendCommand('DOM.setFileInputFiles', { files: [file], backendNodeId })
    })
    const chosen = await webContents.executeJavaScript(
      `new Promise((resolve) => {
        const input = Object.assign(document.createElement('input'), { type: 'file' })
        input.onchange = async (event) =>
          resolve([event.isTrusted, input.files[0].name, await input.files[0].text()])
        input.click()
      })`,
      true,
    )
    assert.deepEqual(chosen, [true, '封面.txt', 'text of the file'])
  })
})

describe('a window that nobody sees', () => {
  test('takes clicks, keys and text like one in front', async (t) => {
    const { webContents } = open(t)
    await webContents.loadURL(
      page(`<style>body { margin: 0 } input { display: block; width: 200px; height: 40px }</style>
        <input><script>
          const input = document.querySelector('input')
          window.seen = []
          for (const type of ['mousedown', 'click', 'focus', 'keydown', 'input']) {
            input.addEventListener(type, (event) =>
              seen.push([type, event.isTrusted, event.key ?? event.data ?? ''].join(' ')))
          }
        </script>`),
    )
    const point = { x: 20, y: 20 }
    webContents.sendInputEvent({ type: 'mouseMove', ...point })
    webContents.sendInputEvent({ type: 'mouseDown', ...point, button: 'left', clickCount: 1 })
    webContents.sendInputEvent({ type: 'mouseUp', ...point, button: 'left', clickCount: 1 })
    await webContents.insertText('中文😀')
    webContents.sendInputEvent({ type: 'keyDown', keyCode: 'Backspace' })
    webContents.sendInputEvent({ type: 'keyUp', keyCode: 'Backspace' })
    webContents.sendInputEvent({ type: 'keyDown', keyCode: 'a' })
    webContents.sendInputEvent({ type: 'char', keyCode: 'a' })
    webContents.sendInputEvent({ type: 'keyUp', keyCode: 'a' })
    await until(async () => (await webContents.executeJavaScript('input.value')) === '中文a')
    assert.deepEqual(await webContents.executeJavaScript('seen'), [
      'mousedown true ',
      'focus true ',
      'click true ',
      'input true 中文😀',
      'keydown true Backspace',
      'input true ',
      'keydown true a',
      'input true a',
    ])
  })

  test('is edited, scrolled and pictured behind another one', async (t) => {
    const behind = open(t, { show: true })
    await behind.loadURL(
      page(`<style>body { margin: 0; background: rgb(10, 20, 30) } div { height: 9000px }</style>
        <textarea style="position: fixed; top: 200px">old text</textarea><div></div>`),
    )
    const front = open(t, { show: true })
    await front.loadURL(page('<body style="background: white">'))
    front.focus()
    await until(() => front.webContents.isFocused())
    const { webContents } = behind
    assert.equal(webContents.isFocused(), false)

    await webContents.executeJavaScript(`document.querySelector('textarea').focus()`)
    webContents.selectAll()
    webContents.delete()
    await webContents.insertText('new')
    webContents.sendInputEvent({ type: 'mouseWheel', x: 20, y: 20, deltaX: 0, deltaY: -300 })
    await until(() => webContents.executeJavaScript('scrollY > 0'))
    const written = await webContents.executeJavaScript(`document.querySelector('textarea').value`)
    assert.equal(written, 'new')
    const image = await webContents.capturePage({ x: 0, y: 0, width: 10, height: 10 })
    assert.deepEqual([...image.toBitmap().subarray(0, 4)], [30, 20, 10, 255])
  })

  test('lets the host swallow input', async (t) => {
    const { webContents } = await openPage(t)
    await webContents.executeJavaScript(
      `window.keys = []; onkeydown = ({ key }) => keys.push(key); 1`,
    )
    webContents.on('before-input-event', (event, { key }) => {
      if (key === 'x') event.preventDefault()
    })
    for (const keyCode of ['x', 'y']) webContents.sendInputEvent({ type: 'keyDown', keyCode })
    const keys = () => webContents.executeJavaScript('keys')
    await until(async () => (await keys()).length > 0)
    assert.deepEqual(await keys(), ['y'])
  })

  test('is awake, has its size and can be pictured', async (t) => {
    const { webContents } = open(t, { width: 640, height: 400, useContentSize: true })
    await webContents.loadURL(page('<body style="margin: 0; background: rgb(10, 20, 30)">'))
    assert.deepEqual(
      await webContents.executeJavaScript(
        '[innerWidth, innerHeight, document.visibilityState, document.hasFocus()]',
      ),
      [640, 400, 'visible', true],
    )
    const image = await webContents.capturePage()
    assert.deepEqual(image.getSize(), { width: 640, height: 400 })
    assert.deepEqual([...image.toBitmap().subarray(0, 4)], [30, 20, 10, 255])
  })
})

describe('closing', () => {
  test('can be prevented by the host', async (t) => {
    const window = await openPage(t)
    window.once('close', (event) => event.preventDefault())
    window.close()
    await setTimeout(100)
    assert.equal(window.isDestroyed(), false)
    const closed = once(window, 'closed')
    window.close()
    await closed
  })

  test('can be prevented by the page, unless the host insists', async (t) => {
    const window = await openPage(t)
    await window.webContents.executeJavaScript(
      `onbeforeunload = (event) => event.preventDefault(); 1`,
    )
    const objected = once(window.webContents, 'will-prevent-unload')
    window.close()
    await objected
    await setTimeout(100)
    assert.equal(window.isDestroyed(), false)
    const closed = once(window, 'closed')
    window.webContents.once('will-prevent-unload', (event) => event.preventDefault())
    window.close()
    await closed
  })

  test('by destroying asks nobody, and what is left refuses every call', async (t) => {
    const window = await openPage(t)
    const { webContents } = window
    await webContents.executeJavaScript(`onbeforeunload = (event) => event.preventDefault(); 1`)
    const told = listen(window, ['close', 'closed'])
    window.destroy()
    assert.equal(window.isDestroyed(), true)
    await until(() => webContents.isDestroyed())
    assert.deepEqual(told, ['closed'])
    assert.throws(() => window.getTitle(), /destroyed/u)
    assert.throws(() => webContents.getURL(), /destroyed/u)
    assert.ok(!BrowserWindow.getAllWindows().includes(window))
  })
})

test('a page whose process has gone says so and lives again when it is reloaded', async (t) => {
  const { webContents } = await openPage(t)
  const gone = once(webContents, 'render-process-gone')
  webContents.forcefullyCrashRenderer()
  const [, { reason }] = await gone
  assert.match(reason, /^(?:crashed|killed)$/u)
  assert.equal(webContents.isCrashed(), true)
  const finished = once(webContents, 'did-finish-load')
  webContents.reload()
  await finished
  assert.equal(webContents.isCrashed(), false)
  assert.equal(await webContents.executeJavaScript('document.title'), 'Page')
})

test('the title of the page becomes the one of the window, unless the host prevents it', async (t) => {
  const window = open(t, { title: 'Own' })
  window.once('page-title-updated', (event) => event.preventDefault())
  await window.loadURL(`${origin}/first`)
  await until(() => window.webContents.getTitle() === 'Page')
  assert.equal(window.getTitle(), 'Own')
  await window.webContents.executeJavaScript(`void (document.title = 'New')`)
  await until(() => window.getTitle() === 'New')
})

test('what a page writes to its console reaches the host', async (t) => {
  const { webContents } = await openPage(t)
  const lines: string[] = []
  webContents.on('console-message', ({ level, message }) => lines.push(`${level}: ${message}`))
  await webContents.executeJavaScript(
    `console.warn('careful', 1); Promise.reject(new RangeError('far')); 1`,
  )
  await until(() => lines.length === 2)
  assert.deepEqual(lines, ['warning: careful 1', 'error: Uncaught (in promise) RangeError: far'])
})

test('a window remembers what it was told', async (t) => {
  const window = open(t, { minWidth: 300, minHeight: 200 })
  window.setBounds({ x: 30, y: 40, width: 500, height: 350 })
  assert.deepEqual(window.getBounds(), { x: 30, y: 40, width: 500, height: 350 })
  assert.equal(window.isVisible(), false)
  window.show()
  await until(() => window.isVisible())
  assert.equal(BrowserWindow.fromWebContents(window.webContents), window)
  assert.equal(BrowserWindow.fromId(window.id), window)
})

/** A hidden window that ends with its test. */
function open(t: TestContext, options: BrowserWindowConstructorOptions = {}): BrowserWindow {
  const window = new BrowserWindow({ show: false, ...options })
  t.after(() => window.destroy())
  return window
}

async function openPage(t: TestContext): Promise<BrowserWindow> {
  const window = open(t)
  await window.loadURL(`${origin}/first`)
  return window
}

/** The address of a page with this content. */
const page = (html: string): string => `${origin}/page?${encodeURIComponent(html)}`

function answer({ url = '' }: IncomingMessage, response: ServerResponse): void {
  const [path = '', html] = url.split('?')
  visited.push(path)
  if (path === '/endless') return
  if (path === '/close') response.destroy()
  else if (path === '/nothing') response.writeHead(204).end()
  else if (path === '/missing') response.writeHead(404).end()
  else if (path === '/redirect') response.writeHead(302, { location: '/next' }).end()
  else {
    response.setHeader('content-type', 'text/html; charset=utf-8')
    response.end(`<!doctype html><title>Page</title>${decodeURIComponent(html ?? '')}`)
  }
}

/** Collects the names of these events as they come. */
function listen(emitter: WebContents | BrowserWindow, names: string[]): string[] {
  const told: string[] = []
  for (const name of names) emitter.on(name as 'focus', () => void told.push(name))
  return told
}
