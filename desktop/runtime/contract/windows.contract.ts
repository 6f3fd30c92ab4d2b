// oxlint-disable typescript/no-floating-promises -- the runner waits for its tests
import assert from 'node:assert/strict'
import { once } from 'node:events'
import { describe, test } from 'node:test'
import {
  app,
  BrowserWindow,
  session,
  type DidCreateWindowDetails,
  type HandlerDetails,
} from 'electron'
import {
  answers,
  listen,
  OBJECT_TO_LEAVING,
  open,
  openPage,
  origin,
  page,
  releaseHeld,
  visited,
} from './pages.ts'
import { until } from './until.ts'

/** What the client relies on in windows, from their opening to their end. */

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
      await until(() => asked.length > 0)
      assert.deepEqual(
        asked.map(({ url }) => url),
        [`${origin}/popup`],
      )
      await webContents.executeJavaScript(`fetch('/later').then(() => 1)`)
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
    assert.deepEqual(parent.getChildWindows(), [popup])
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

  test('is built as its page says, except for what the host says itself', async (t) => {
    const { webContents } = await openPage(t)
    webContents.setWindowOpenHandler(() => ({
      action: 'allow',
      overrideBrowserWindowOptions: { show: false, frame: true, width: 300 },
    }))
    const wishes = 'frame=no, width=900,height=400,left=20,alwaysOnTop=yes,title=Bank,resizable=no'
    const created = once(webContents, 'did-create-window')
    await webContents.executeJavaScript(`void open('about:blank', '', '${wishes}')`)
    const [popup, details] = (await created) as [BrowserWindow, DidCreateWindowDetails]
    const { frame, width, height, x, alwaysOnTop, title } = details.options
    assert.deepEqual(
      [frame, width, height, x, alwaysOnTop, title],
      [true, 300, 400, 20, true, 'Bank'],
    )
    assert.ok(!('resizable' in details.options))
    assert.deepEqual([popup.getTitle(), popup.getSize()], ['Bank', [300, 400]])
  })

  const sandbox = 'sandbox="allow-scripts allow-popups allow-popups-to-escape-sandbox"'
  for (const [owner, attributes] of [
    ['the frame that has opened it', ''],
    ['nobody, if that frame is sandboxed', sandbox],
  ] as const) {
    test(`belongs to ${owner}, as long as it is empty`, async (t) => {
      const frame = new URL(page(`<script>open('about:blank')</script>`))
      frame.hostname = 'localhost'
      const { webContents } = open(t)
      const created = once(webContents, 'did-create-window')
      await webContents.loadURL(page(`<iframe ${attributes} src="${frame.href}"></iframe>`))
      const [popup] = (await created) as [BrowserWindow]
      assert.equal(popup.webContents.mainFrame.origin, attributes ? 'null' : frame.origin)
    })
  }

  test('is shown, names the application and not its session, and ends with its opener', async (t) => {
    const own = session.fromPartition('contract-popups')
    own.setUserAgent('Plain/1')
    const opener = await openPage(t, { webPreferences: { session: own } })
    const created = once(opener.webContents, 'did-create-window')
    await opener.webContents.executeJavaScript(`void open('/popup')`)
    const [popup] = (await created) as [BrowserWindow]
    const userAgent = await popup.webContents.executeJavaScript('navigator.userAgent')
    assert.deepEqual([popup.isVisible(), userAgent], [true, app.userAgentFallback])
    opener.destroy()
    await until(() => popup.isDestroyed())
  })
})

describe('closing', () => {
  test('can be prevented by the host', async (t) => {
    const window = await openPage(t)
    window.once('close', (event) => event.preventDefault())
    window.close()
    await answers(window.webContents)
    assert.equal(window.isDestroyed(), false)
    const closed = once(window, 'closed')
    window.close()
    await closed
  })

  test('can be prevented by the page, unless the host insists', async (t) => {
    const window = await openPage(t)
    await window.webContents.executeJavaScript(OBJECT_TO_LEAVING)
    const objected = once(window.webContents, 'will-prevent-unload')
    window.close()
    await objected
    await answers(window.webContents)
    assert.equal(window.isDestroyed(), false)
    const closed = once(window, 'closed')
    window.webContents.once('will-prevent-unload', (event) => event.preventDefault())
    window.close()
    await closed
  })

  test('reaches the next page, too, if the last one goes before it has answered', async (t) => {
    const window = await openPage(t)
    // Once it is to be left, the page hangs until it gets an answer.
    await window.webContents.executeJavaScript(`void (onbeforeunload = () => {
      onbeforeunload = null
      setTimeout(() => {
        const request = new XMLHttpRequest()
        request.open('GET', '/held', false)
        request.send()
      })
    })`)
    void window.loadURL(`${origin}/next`)
    await until(() => visited.includes('/next') && visited.includes('/held'))
    // When a later page is there, the browser has the next one as well.
    await openPage(t)
    window.close()
    releaseHeld()
    await until(() => window.isDestroyed())
  })

  test('by destroying asks nobody, and what is left refuses every call', async (t) => {
    const window = await openPage(t)
    const { webContents } = window
    await webContents.executeJavaScript(OBJECT_TO_LEAVING)
    const told = listen(window, ['close', 'closed'])
    window.destroy()
    assert.equal(window.isDestroyed(), true)
    assert.deepEqual(told, ['closed'])
    assert.equal(webContents.isDestroyed(), false)
    await once(webContents, 'destroyed')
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
  webContents.on('console-message', ({ level, message }, number, text) => {
    lines.push(`${level} (${number}): ${message === text ? message : 'two texts'}`)
  })
  await webContents.executeJavaScript(
    `console.warn('careful', 1); Promise.reject(new RangeError('far')); 1`,
  )
  await until(() => lines.length === 2)
  assert.deepEqual(lines, [
    'warning (2): careful 1',
    'error (3): Uncaught (in promise) RangeError: far',
  ])
})

test('the size of a window includes its frame', async (t) => {
  const window = await openPage(t, { width: 640, height: 400 })
  const [width, height = 0] = window.getContentSize()
  assert.ok(height < 400)
  const inner = await window.webContents.executeJavaScript('[innerWidth, innerHeight]')
  assert.deepEqual(inner, [width, height])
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
