import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { isAnswer, namesOtherWork, watchForAnswers } from './click-answer.ts'
import { element, showMarkup } from './testing.ts'

const TITLE = '净水器怎么选'
const OLD = '发布成功！<a href="https://x.example/1">查看文章</a>'

/** Publishes, and lets the page react to that with a script of its own. */
async function publish(react: () => void): Promise<void> {
  let intent: object | null = null
  showMarkup(
    `<p id="old">${OLD}</p><div id="live"></div><div id="waits" hidden>发布成功</div><button>发布</button>`,
  )
  // As the guard does, which hears of each event first.
  document.addEventListener('click', () => (intent = {}), true)
  watchForAnswers(TITLE, () => intent)
  element('button').addEventListener('click', react)
  expect(isAnswer(element('button'))).toBe(false)
  await userEvent.click(element('button'))
}

const say = (selector: string, markup: string) => () => (element(selector).innerHTML = markup)

test.each<[string, string, () => void, boolean]>([
  ['what stood there before', '#old', () => {}, false],
  ['the same in a new element', '#old', say('#old', OLD), false],
  ['a live region that speaks', '#live', say('#live', '发布失败，请重试'), true],
  ['a dialog that has waited', '#waits', () => (element('#waits').hidden = false), true],
  ['the same words with another link', '#old', say('#old', OLD.replace('/1', '/2')), true],
  ['an old link with other words', '#old a', say('#old a', '再次查看'), false],
  ['a notice about another work', '#live', say('#live', '您的作品《滤芯》发布失败'), false],
])('%s is an answer: %s %s', async (_what, selector, react, expected) => {
  await publish(react)
  expect(isAnswer(element(selector))).toBe(expected)
})

test.each([
  ['您的作品《滤芯多久换》已发布', true],
  ['《净水器怎么选》与《滤芯多久换》重复', false],
  ['《净水器怎…》已提交', false],
  ['内容违反《互联网信息服务管理办法》', false],
  ['发布失败', false],
])('“%s” speaks of another work: %s', (text, expected) => {
  expect(namesOtherWork(text, TITLE)).toBe(expected)
  expect(namesOtherWork(text, '')).toBe(false)
})
