import { expect, onTestFinished, test, vi } from 'vitest'
import dismissPublishingGuides from './dismiss-guides.page.ts'
import observePublishingGuides from './observe-guides.page.ts'
import { showPage } from './testing.ts'

const EDITOR = 'https://zhuanlan.zhihu.com/write'
const GOT_IT = '<button>我知道\u200B了</button>'
const CLOSE = '<button aria-label="Close">关</button>'

const dialog = (html: string, words = '新功能介绍') => `<div role="dialog">${words}${html}</div>`

/** The labels of the controls that so many attempts click. */
async function clickedIn(html: string, address = EDITOR, attempts = 1): Promise<string[]> {
  await showPage(address, html)
  const clicked: string[] = []
  document.body.addEventListener('click', ({ target }) => {
    clicked.push((target as Element).textContent.slice(0, 1))
  })
  const answers = Array.from({ length: attempts }, () =>
    dismissPublishingGuides('dismiss-guides', { platformKey: 'zhihu' }),
  )
  expect(answers.filter(({ dismissed }) => dismissed)).toHaveLength(clicked.length)
  return clicked
}

test('a guide is acknowledged before it is closed, and no control is clicked twice', async () => {
  expect(await clickedIn(dialog(GOT_IT + CLOSE), EDITOR, 3)).toEqual(['我', '关'])
})

test('a known guide needs no wording', async () => {
  expect(await clickedIn(`<div class="driver-popover">你好${CLOSE}</div>`)).toEqual(['关'])
})

test.each([
  ['a dialog that is no guide', dialog(GOT_IT, '文章已保存')],
  ['a real choice', dialog(`${GOT_IT}<button>以后再说</button>`)],
  ['consent', `<div class="driver-popover">隐私政策${CLOSE}</div>`],
  ['a long text', dialog(GOT_IT + '字'.repeat(1600))],
  ['a field', dialog(`${GOT_IT}<input>`)],
  ['a disabled control', dialog('<button aria-disabled="true">知道了</button>')],
  ['a covered control', `${dialog(GOT_IT)}<div style="position: fixed; inset: 0"></div>`],
  ['a faded dialog', `<div style="opacity: 0">${dialog(GOT_IT)}</div>`],
  ['the article', `<div contenteditable>${dialog(GOT_IT)}</div>`],
  ['our own notice', `<div id="vyr-publishing-error">${dialog(GOT_IT)}</div>`],
  ['a control outside any dialog', `新功能介绍${GOT_IT}`],
])('%s is left alone', async (_what, html) => {
  expect(await clickedIn(html)).toEqual([])
})

test.each(['http://zhuanlan.zhihu.com/write', 'https://mp.sohu.com/'])(
  'nothing is clicked at %s',
  async (address) => {
    expect(await clickedIn(dialog(GOT_IT), address)).toEqual([])
  },
)

test('the one observer of a document wakes on changes, outlives a failure and stops at 20', async () => {
  await showPage(EDITOR, '')
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const dismiss = vi
    .fn<typeof dismissPublishingGuides>(() => ({ dismissed: true, kind: 'informational-guide' }))
    .mockImplementationOnce(() => {
      throw new Error('the page is in disorder')
    })
  const change = async () => {
    document.body.append('字')
    await Promise.resolve()
    vi.runAllTimers()
  }
  observePublishingGuides(dismiss, 'zhihu')
  observePublishingGuides(dismiss, 'zhihu')
  vi.runAllTimers()
  expect(dismiss.mock.calls).toEqual([['dismiss-guides', { platformKey: 'zhihu' }]])
  await change()
  await change()
  expect(dismiss).toHaveBeenCalledTimes(1 + 20)
})
