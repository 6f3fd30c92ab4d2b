// oxlint-disable typescript/no-floating-promises -- the runner waits for its tests
import assert from 'node:assert/strict'
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { describe, test } from 'node:test'
import { setImmediate } from 'node:timers/promises'
import { open, openPage, origin } from './pages.ts'
import { until } from './until.ts'

/** What the client relies on when it runs scripts in pages and speaks to their debugger. */

describe('scripts', () => {
  const values: [string, unknown][] = [
    [
      `({ list: [1, 'two', null, undefined], inner: { yes: true } })`,
      { list: [1, 'two', null, undefined], inner: { yes: true } },
    ],
    ['Promise.resolve(undefined)', undefined],
    ['({ box: new DOMRect(1, 2, 3, 4) })', { box: {} }],
    ['({ bytes: new Uint8Array([1, 255]) })', { bytes: new Uint8Array([1, 255]) }],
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
    [`Promise.reject(new TypeError('no such thing'))`, /^Error: no such thing$/u],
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

test('of several scripts the first one answers, once its promise is kept', async (t) => {
  const { webContents } = await openPage(t)
  const run = (...codes: string[]) =>
    webContents.executeJavaScriptInIsolatedWorld(
      1001,
      codes.map((code) => ({ code })),
    )
  assert.equal(await run(`Promise.resolve('first')`, `var second = 'ran'; second`), 'first')
  assert.equal(await run('second'), 'ran')
})

test('a script whose document goes never answers', async (t) => {
  const { webContents } = await openPage(t)
  const code = `new Promise(() => { document.title = String(Number(document.title) + 1 || 1) })`
  const lost = [
    webContents.executeJavaScript(code),
    webContents.executeJavaScriptInIsolatedWorld(1001, [{ code }]),
  ]
  await until(() => webContents.getTitle() === '2')
  await webContents.loadURL(`${origin}/second`)
  assert.equal(await Promise.race([...lost, webContents.executeJavaScript(`'later'`)]), 'later')
})

describe('a box that a page opens', () => {
  test('holds the page until it is answered, also in a window that nobody sees', async (t) => {
    const { webContents } = await openPage(t)
    const { debugger: client } = webContents
    client.attach('1.3')
    await client.sendCommand('Page.enable')
    const opened = new Promise<void>((resolve) => {
      client.on(
        'message',
        (_event, method) => method === 'Page.javascriptDialogOpening' && resolve(),
      )
    })
    const answer = webContents.executeJavaScript(`confirm('Sure?')`)
    await opened
    await client.sendCommand('Page.handleJavaScriptDialog', { accept: true })
    assert.equal(await answer, true)
  })

  test('is refused at once where dialogs are disabled', async (t) => {
    const { webContents } = await openPage(t, { webPreferences: { disableDialogs: true } })
    assert.equal(await webContents.executeJavaScript(`alert('Look'); confirm('Sure?')`), false)
  })

  test('never asks for text', async (t) => {
    const { webContents } = await openPage(t)
    const code = `try { prompt('Name?') } catch { 'thrown' }`
    assert.equal(await webContents.executeJavaScript(code), 'thrown')
  })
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
    await until(() => requests.includes(`${origin}/seen`))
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

  test('never hears an answer of too many levels', async (t) => {
    const { webContents } = await openPage(t)
    const { debugger: client } = webContents
    client.attach('1.3')
    // Each element stands in a list of its parent's.
    const read = async (elements: number): Promise<string> => {
      const nested = `document.body.innerHTML = '<b>'.repeat(${elements}); 1`
      await webContents.executeJavaScript(nested)
      const tree = client.sendCommand('DOM.getDocument', { depth: -1 }).then(() => 'all')
      // The page answers in the order in which it was asked.
      const next = client.sendCommand('Runtime.evaluate', { expression: '1' })
      return Promise.race([tree, next.then(() => setImmediate('nothing'))])
    }
    assert.deepEqual([await read(80), await read(100)], ['all', 'nothing'])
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
