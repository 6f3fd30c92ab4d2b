import { createHash } from 'node:crypto'
import { chromium } from 'playwright-core'
import { describe, expect, onTestFinished, test } from 'vitest'
import { CSDN, CTRIP, NETEASE, ZHIHU } from '../desktop/electron/core/settings/platforms.ts'
import { EDITOR_PATHS, type PublishAnswer, type Writing } from './kit/editor-contract.ts'
import { AnswerLost } from './kit/site.ts'
import { PlatformModel } from './platform-model.ts'
import { PLATFORM_SITES } from './platforms.ts'
import { startSites } from './server.ts'

const BROWSER = {
  'user-agent': 'Mozilla/5.0 (X11) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/156 Safari/537.36',
  'sec-ch-ua': '"Google Chrome"',
}
const TITLE = '净水器怎么选'
const FIELDS = { tags: ['生活'], cover: '自动', place: '西湖', date: '2026-01-02' }
const asHtml = (images: string[]) =>
  `${images.map((address) => `<img src="${address}">`).join('')}<p>正文</p>`
const asMarkdown = (images: string[]) =>
  [...images.map((address) => `![](${address})`), '正文'].join('\n\n')

const EDITORS = [
  { key: 'zhihu', host: ZHIHU.columnHost, cookie: 'z_c0', body: asHtml },
  { key: 'csdn', host: CSDN.editorHost, cookie: 'UserToken', body: asMarkdown },
  { key: 'ctrip', host: CTRIP.creatorHost, cookie: 'cticket', body: () => '正文' },
  { key: 'netease', host: NETEASE.creatorHost, cookie: 'NTES_SESS', body: asHtml },
] as const

describe.each(EDITORS)('$key', ({ key, host, cookie, body }) => {
  function signIn() {
    const model = new PlatformModel()
    const site = PLATFORM_SITES[key](model)
    const headers = { ...BROWSER, cookie: `${cookie}=${model.signIn('作者')?.number}` }
    const send = async (path: string, content: string | FormData) =>
      site.fetch(new Request(`https://${host}${path}`, { method: 'POST', headers, body: content }))
    return {
      content: model.content,
      read: async (url: string) => (await site.fetch(new Request(url, { headers }))).text(),
      upload: async (bytes: string) => {
        const form = new FormData()
        form.set('image', new File([bytes], '同名.png'))
        return String(await (await send(EDITOR_PATHS.image, form)).json())
      },
      publish: async (gallery: string[] = []) => {
        const fields = { ...FIELDS, gallery }
        const writing: Writing = { title: TITLE, body: body(gallery), fields }
        const reply = await send(EDITOR_PATHS.publish, JSON.stringify(writing))
        return (await reply.json()) as PublishAnswer
      },
    }
  }

  test('images are told by their bytes, in the order of the post', async () => {
    const { content, upload, publish } = signIn()
    const [first, second] = [await upload('一'), await upload('二')]
    await publish([second, first])
    const images = ['二', '一'].map((bytes) => createHash('sha256').update(bytes).digest('hex'))
    expect(content.published()).toMatchObject([{ text: '正文', images, declaredAI: false }])
  })

  test('a challenge holds a post back, a lost answer does not, and twice is twice', async () => {
    const { content, publish } = signIn()
    content.verification = 'on-publishing'
    expect([await publish(), content.posts]).toEqual([{ outcome: 'challenged' }, []])
    content.verification = 'none'
    content.losesPublishAnswer = true
    await expect(publish()).rejects.toThrow(AnswerLost)
    await expect(publish()).rejects.toThrow(AnswerLost)
    expect([content.posts.length, content.writingRequests.length]).toEqual([2, 3])
  })

  test('the public page shows a post only while it has passed', async () => {
    const { content, publish, read } = signIn()
    await publish()
    const post = content.posts[0]!
    const shownWhile = []
    for (const review of ['pending', 'passed', 'rejected', 'removed'] as const) {
      post.review = review
      if ((await read(post.url!)).includes(TITLE)) shownWhile.push(review)
    }
    expect(shownWhile).toEqual(['passed'])
  })
})

test('neither text nor a click from a script gets into a post', async () => {
  const model = new PlatformModel()
  model.content.opensOldDraft = true
  const sites = await startSites([PLATFORM_SITES.ctrip(model)])
  onTestFinished(sites.close)
  const browser = await chromium.launch({
    executablePath: process.env.VYR_CHROMIUM,
    args: [...sites.switches],
  })
  onTestFinished(() => browser.close())
  const page = await browser.newPage({ extraHTTPHeaders: BROWSER })
  const login = { name: 'cticket', value: model.signIn('作者')!.number }
  await page.context().addCookies([{ ...login, url: `https://${CTRIP.creatorHost}` }])
  await page.goto(`https://${CTRIP.creatorHost}/publish/publishPictureText`)
  await page.fill('.si-v2-input', '西湖')
  await page.click('.item-c')

  await page.click('#body [contenteditable]')
  await page.evaluate(`{
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', '粘贴')
    document.activeElement.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }))
    document.execCommand('insertText', false, '命令')
    document.querySelector('#publish').click()
  }`)
  await page.click('#publish')
  await page.waitForURL(/contentManagement/u)

  expect(model.content.published()).toMatchObject([{ text: '这是作者自己留下的文字。' }])
  expect(model.content.writingRequests).toHaveLength(1)
  await expect.poll(() => model.content.publishClicks).toBe(2)
})
