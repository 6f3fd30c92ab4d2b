import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { stubService } from '../../api/testing/stub-service.ts'
import { ArticlePreviewFrame } from './ArticlePreviewFrame.tsx'

afterEach(() => vi.unstubAllGlobals())

const image = (type: string) => new Response('image', { headers: { 'content-type': type } })

/** What the frame's document says, as its images stand in it. */
function shownImages(): string[] {
  const frame = document.querySelector('iframe')
  const shown = new DOMParser().parseFromString(frame?.srcdoc ?? '', 'text/html')
  return Array.from(shown.images, ({ outerHTML }) => outerHTML)
}

const show = (content: string) => <ArticlePreviewFrame content={content} frameTitle="文章正文" />

test('a browser loads stored images from the console itself', async () => {
  const requests = stubService({})
  await render(show('<img src="/uploads/a.png" srcset="/uploads/b.png 2x">'))
  expect(shownImages()).toEqual([`<img src="${location.origin}/uploads/a.png">`])
  expect(requests).toEqual([])
})

test('the desktop client writes stored images into the document and marks what it cannot have', async () => {
  vi.stubGlobal('vyrDesktop', {})
  let deliver!: (reply: Response) => void
  const slow = new Promise<Response>((resolve) => {
    deliver = resolve
  })
  stubService({ 'GET /uploads/a.png': slow, 'GET /uploads/b.svg': image('image/svg+xml') })
  await render(
    show('<img src="/uploads/a.png"><img src="/uploads/b.svg"><img src="https://x.cn/c.png">'),
  )
  expect(shownImages()).toEqual([
    '<img data-preview-pending="/uploads/a.png">',
    '<img data-preview-pending="/uploads/b.svg">',
    '<img src="https://x.cn/c.png">',
  ])

  deliver(image('image/png'))
  await expect
    .poll(shownImages)
    .toEqual([
      `<img src="data:image/png;base64,${btoa('image')}">`,
      '<img data-preview-missing="1">',
      '<img src="https://x.cn/c.png">',
    ])
})

test('images of a former article are no longer read and never shown', async () => {
  vi.stubGlobal('vyrDesktop', {})
  const signals: (AbortSignal | null | undefined)[] = []
  vi.stubGlobal('fetch', (_address: string, { signal }: RequestInit) => {
    signals.push(signal)
    return new Promise<Response>(() => {})
  })
  const { rerender } = await render(show('<img src="/uploads/former.png">'))
  await expect.poll(() => signals.length).toBe(1)
  await rerender(show('<p>另一篇</p>'))
  expect(signals[0]?.aborted).toBe(true)
  expect(shownImages()).toEqual([])
})

test('nothing in an article runs', async () => {
  const ran = vi.fn<(event: MessageEvent) => void>()
  window.addEventListener('message', ran)
  // Before the frame exists: its document may have loaded by the time that it is found.
  const loaded = new Promise((resolve) => {
    document.addEventListener('load', resolve, { capture: true, once: true })
  })
  const attack = `parent.postMessage('ran', '*')`
  await render(show(`<script>${attack}</script><img src="data:," onerror="${attack}"><p>正文</p>`))
  await expect.element(page.getByTitle('文章正文')).toHaveAttribute('sandbox', '')
  await loaded
  expect(ran).not.toHaveBeenCalledWith(expect.objectContaining({ data: 'ran' }))
  window.removeEventListener('message', ran)
})
