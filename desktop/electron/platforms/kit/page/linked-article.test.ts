import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { watchForAnswers } from './click-answer.ts'
import { resultCommands } from './linked-article.ts'
import { element, showMarkup } from './testing.ts'

const POST = 'https://x.example/post/'
const canonical = (address: string) =>
  address.startsWith(POST) ? address.replace(/\?.*/u, '') : null
const link = (id: string) => `<a href="${POST}${id}?from=dialog">查看文章</a>`
const dialog = (text: string) => `<div role="dialog">${text}</div>`

test.each([
  ['its success dialog', dialog(`《标题失败》已提交 ${link('2')}${link('2')}`), `${POST}2`],
  [
    'a panel of its own',
    `<div class="publish-success-box">发布成功 ${link('2')}</div>`,
    `${POST}2`,
  ],
  ['a dialog with the link that stood there', dialog(`发布成功 ${link('1')}`), null],
  ['a link beside the editor', `<p>大家在看 ${link('2')}</p>`, null],
  ['a refusal', dialog(`发布失败，与已有文章相似 ${link('2')}`), null],
  ['a dialog about another work', dialog(`《滤芯》已发布 ${link('2')}`), null],
  ['two posts', dialog(link('2') + link('3')), null],
])('the platform answers a publish click with %s', async (_answer, markup, url) => {
  let intent: object | null = null
  showMarkup(`<p>发布成功！${link('1')}</p><button>发布</button>`)
  document.addEventListener('click', () => (intent = {}), true)
  watchForAnswers('标题失败', () => intent)
  await userEvent.click(element('button'))
  document.body.insertAdjacentHTML('beforeend', markup)
  const commands = resultCommands(canonical)
  expect([commands['result-link'](), commands['result-target']().ready]).toEqual([
    { url },
    url !== null,
  ])
})
