import { expect, test } from 'vitest'
import { binds, clicks, type Script } from '../../../assist/testing.ts'
import type { RuntimeContext } from '../../adapter-contract.ts'
import { failure, held, HOST, shiftHostClock } from '../testing.ts'
import { prepareAssistedWindows } from './testing.ts'

const openAssisted = prepareAssistedWindows()

const fields = (draft = '') =>
  `<input id="name"><div id="text" contenteditable="true">${draft}</div><button id="other">别的</button>`
const BIND = { 'locate-editor': binds('input#name', 'div#text') }
const ARTICLE = { title: '净水器怎么选', html: '<p>先看<b>水质</b></p><p>再看滤芯</p>' }
const SPEC = { title: ARTICLE.title, text: '先看水质再看滤芯' }
const UPLOAD = 'douyin-upload-target'
const GUIDE =
  '<div role="dialog"><button onclick="this.parentNode.remove()">开始使用</button></div>'

test('an editor that the commands miss is found behind a guide, emptied, filled and checked', async () => {
  const { browser, service, run, poll, expectClicks } = await openAssisted(
    GUIDE + fields('<h2>旧稿</h2><p>旧文</p>'),
    { ...BIND, 'dismiss-modal': clicks('开始使用') },
    { assisted: { inspection: (address) => ({ at: new URL(address).pathname }) } },
  )
  await poll(7, 'inspect')
  expect(service.requests).toEqual([])
  expect(await browser.command('inspect')).toEqual({ ready: true, empty: false, at: '/write' })
  await expectClicks(['开始使用'])
  expect(await browser.command('fill', ARTICLE)).toEqual({ ready: false })

  expect(await browser.command('clear')).toEqual({ cleared: true })
  expect(await browser.command('fill', ARTICLE)).toEqual({ filled: true, ready: true })
  expect(await run(`[$('#name').value, $('#text h2'), $('#text b').innerText]`)).toEqual([
    ARTICLE.title,
    null,
    '水质',
  ])
  expect(service.events).toEqual([])
  expect(await browser.command('check', SPEC)).toMatchObject({ matches: true })
  expect(service.events).toMatchObject([{ stage: 'dismiss-modal' }, { stage: 'locate-editor' }])

  const permission = { ...SPEC, nonce: 'n', allowConfirm: true }
  expect(await browser.command('guard', permission)).toEqual({ installed: true })
  await run(`$('#text').append('广告')`)
  expect(await browser.command('guard', permission)).toEqual({ ready: false })
})

test('the check tells marker 1 from marker 10, and never overrules the platform', async () => {
  const { browser, poll, dictate } = await openAssisted(fields('<p>图_10</p><p>5 步</p>'), BIND)
  await poll(8, 'inspect')
  const images = [{ marker: '图_1' }, { marker: '图_10' }]
  expect(await browser.command('check', { images })).toMatchObject({ markers: ['图_10'] })
  await dictate({ check: { ready: true, matches: false } })
  expect(await browser.command('check', { images })).toEqual({ ready: true, matches: false })
})

test.each<[string, string, Record<string, object>, Script?]>([
  ['the platform says that there is a draft', '', { fill: { reason: 'not-empty' } }],
  ['the platform sees a draft', '', { inspect: { ready: true, empty: false } }],
  ['the named fields hold a draft', '旧稿', {}],
  ['the named body is no field', '', {}, binds('input#name', 'button#other')],
])('nothing is written when %s', async (_case, draft, answers, script = BIND['locate-editor']) => {
  const { browser, run, dictate } = await openAssisted(fields(draft), { 'locate-editor': script })
  await dictate(answers)
  expect(await browser.command('fill', ARTICLE)).not.toHaveProperty('filled')
  expect(await run(`$('#name').value + $('#text').innerText`)).toBe(draft)
})

test('a stalled command has a dialog closed, but never the dialog of an upload', async () => {
  const { service, poll, expectClicks } = await openAssisted(GUIDE, {
    'dismiss-modal': clicks('开始使用'),
  })
  await poll(7, 'coverConfirm')
  await poll(7, 'image-confirm')
  await poll(5, 'fields-state')
  expect(service.requests).toEqual([])
  await poll(1, 'fields-state')
  await expectClicks(['开始使用'])
})

test.each([
  ['has the publish button at its centre', `$('a').innerHTML = '去<button>发布</button>吧'`],
  ['has come to delete', `$('a').innerHTML = '<button>删除</button>'`],
  ['is a publish button without text', `$('a').innerHTML = '<input type="submit" value="发布">'`],
  ['has an icon that deletes', `$('a').innerHTML = '<button title="删除">×</button>'`],
  ['is gone', `$('a').remove()`],
])('a named node that %s gets no click', async (_case, change) => {
  const { browser, run, expectClicks } = await openAssisted('<a href="#">知道了</a>', {
    'dismiss-modal': async (named) => {
      await run(change)
      return clicks('知道了')(named)
    },
  })
  expect(await browser.aiDismissModal()).toBe(false)
  await expectClicks([])
})

const RUN = { nonce: 'n' }
const IS_OURS = { intent: RUN }

test.each<[string, object, RuntimeContext]>([
  ['has passed its publish click', IS_OURS, {}],
  ['leaves that click to a person', {}, { automatic: false }],
  ['waits for a person at its draft', {}, { isPersonAtDraft: () => true }],
])('nobody is asked about the dialogs of a run that %s', async (_turn, answers, context) => {
  const publishing = `<button>确认发布</button>
    <div role="dialog">作品上传中，请勿关闭页面<button>取消</button></div>`
  const { browser, service, run, dictate, poll, expectClicks } = await openAssisted(
    publishing,
    {
      'dismiss-modal': clicks('取消'),
      'locate-declaration': clicks('取消'),
      'locate-submit': () => ({ verdict: 'hard-wall', hardWallKind: 'verification-required' }),
    },
    { platformKey: 'douyin', address: 'https://creator.douyin.com/form', context },
  )
  await dictate({ guard: { installed: true }, ...answers })
  await browser.command('guard', { ...RUN, allowConfirm: true })
  await browser.command('intent', RUN)
  await dictate({ 'submit-target': { ready: false, reason: 'obscured' } })
  await poll(11, 'submit-target', RUN)
  await poll(8, 'ai', { write: true })
  expect(await browser.clickCommand('submit-target', RUN)).toMatchObject({ clicked: false })
  expect(await browser.aiDismissModal()).toBe(false)
  expect(service.requests).toEqual([])
  // Nor does a wall that the service sees end it.
  expect(await poll(2, 'submit-target', RUN)).toMatchObject({ reason: 'obscured' })

  // The run itself may still have a second step.
  const target = await run(`$('button').getBoundingClientRect().toJSON()`)
  const step = { ready: true, hitTest: true, action: 'submit', step: 'confirm', target }
  await dictate({ 'submit-target': step })
  expect(await browser.clickCommand('submit-target', RUN)).toMatchObject({ clicked: true })
  await expectClicks(['确认发布'])
})

test('a popup of the page is closed before the page itself is asked about', async () => {
  const { browser, service, run, site } = await openAssisted(GUIDE, {
    'dismiss-modal': clicks('知道了'),
  })
  site.pages.set(`${HOST}/notice`, '<button onclick="window.close()">知道了</button>')
  await run(`void open('/notice', '', 'width=480,height=400')`)
  const popups = () => browser.window.getChildWindows()
  await expect
    .poll(() => popups()[0]?.webContents.executeJavaScript('document.body?.innerText'))
    .toBe('知道了')
  await expect.poll(() => popups()[0]?.isVisible()).toBe(true)
  expect(await browser.aiDismissModal()).toBe(true)
  await expect.poll(popups).toEqual([])
  expect(service.requests).toMatchObject([{ page: { pathname: '/notice' } }])
})

test('an editor that takes only typing is typed in once, and its draft is saved', async () => {
  const { browser, run, expectClicks } = await openAssisted(
    `<input id="name"><div id="text" contenteditable="true" data-slate-editor></div>
    <button>保存草稿</button>`,
    BIND,
  )
  const note = { title: ARTICLE.title, caption: '先看水质' }
  expect(await browser.command('fill', note)).toMatchObject({ filled: true })
  await expect.poll(() => browser.command('fill-check', note)).toMatchObject({ filled: true })
  expect(await run(`[$('#name').value, $('#text').innerText]`)).toEqual([note.title, note.caption])
  expect(await browser.command('save-draft')).toEqual({ clicked: true })
  await expectClicks(['保存草稿'])
})

test('an upload entry behind an overlay is clicked once that is gone', async () => {
  const overlay = `<div role="dialog" style="position: fixed; inset: 0">
    <button style="margin: 99px" onclick="this.parentNode.remove()">知道了</button></div>`
  const { browser, expectClicks } = await openAssisted(`<button>选图</button>${overlay}`, {
    'locate-upload': clicks('选图'),
    'dismiss-modal': clicks('知道了'),
  })
  expect(await browser.aiClickUploadTrigger()).toEqual({ clicked: true })
  await expectClicks(['知道了', '选图'])
})

test.each(['选图', '高清发布'])(
  'the changed upload entry %s is clicked in its zone',
  async (label) => {
    const { browser, poll, expectClicks } = await openAssisted(
      `<button>${label}<input id="file" type="file" hidden></button>`,
      { 'locate-upload': clicks('input#file') },
      {
        platformKey: 'douyin',
        address: 'https://creator.douyin.com/creator-micro/content/upload',
        assisted: {
          uploadEntry: { uploadPath: '/upload', formPath: '/post/', commands: [UPLOAD] },
        },
      },
    )
    expect(await poll(8, 'inspect')).toMatchObject({ uploadReady: true, formReady: false })
    expect(await browser.command('guard', { nonce: 'n' })).toEqual({ installed: true })
    expect(await browser.clickCommand(UPLOAD)).toMatchObject({ clicked: true })
    await expectClicks([label])
  },
)

test('a wall that the service sees ends the command, and closes a window of no use', async () => {
  const { poll } = await openAssisted(fields(), {
    'locate-editor': () => ({ verdict: 'hard-wall', hardWallKind: 'quota-exceeded' }),
  })
  const inspection = poll(8, 'inspect')
  await expect(inspection).rejects.toEqual(
    failure('ZH_DAILY_LIMIT_REACHED', '知乎今日发文次数已达平台上限，未重复提交'),
  )
  await expect(inspection).rejects.toMatchObject({ closeWindowOnHandoff: true })
})

test('a service that never answers holds up neither an upload nor a stop', async () => {
  const stop = new AbortController()
  const silence = () => held<object>().promise
  const { browser, service, poll } = await openAssisted(
    fields(),
    { 'locate-upload': silence, 'locate-editor': silence },
    { signal: stop.signal },
  )
  expect(await browser.command('image', { openPicker: true })).toEqual({ ready: false })
  const inspection = poll(8, 'inspect')
  await expect.poll(service.stages).toContain('locate-editor')
  stop.abort(new Error('stopped'))
  await expect(inspection).rejects.toThrow('stopped')
})

test('an upload is assisted only when the platform names no entry at all', async () => {
  const { browser, service, run, dictate } = await openAssisted(
    '<input id="file" type="file" hidden>',
    {
      'locate-upload': clicks('input#file'),
    },
  )
  const offer = { openPicker: true, openEntry: true, uploadId: 'u1' }
  await dictate({ image: { clicked: false, target: { x: 1 } } })
  await browser.command('image', offer)
  expect(service.requests).toEqual([])

  await dictate({ image: { clicked: false } })
  // A busy machine may miss the time for a decision.
  await expect
    .poll(() => browser.command('image', offer), { timeout: 40_000 })
    .toEqual({ inserted: true, inputReady: true })
  expect(await run(`$('#file').dataset.vyrImageUpload`)).toBe('u1')
})

test.each([
  ['one time is believed', '', { state: 'published-record', url: 'https://a.example/p/1' }],
  ['two times is not', '<i>2026-03-06 10:00</i>', { state: 'not-found' }],
])('a record with the title and %s', async (_case, more, expected) => {
  const row = `<p><a href="http://a.example/p/1">净水器怎么选</a><i>发布于 2026/3/5 09:05</i>${more}</p>`
  const { browser, service, run } = await openAssisted(row, {
    'classify-result': (named) => ({
      verdict: 'classify',
      resultState: 'published-record',
      nodeId: named('[匹配目标文章标题 len=6]'),
    }),
  })
  await run(`document.body.dataset.state = '{"recheckVersion":1,"state":"not-found"}'`)
  const read = () => browser.readResultState({ title: ARTICLE.title, now: Date.now() })
  await expect.poll(read).toMatchObject({ state: 'not-found' })
  expect(service.requests).toEqual([])
  shiftHostClock(32_000)
  expect(await read()).toMatchObject(expected)
  expect(service.stages()).toEqual(['classify-result'])
})
