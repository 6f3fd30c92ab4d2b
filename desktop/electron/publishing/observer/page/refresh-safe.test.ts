import { expect, test } from 'vitest'
import publishingWaitRefreshSafe from './refresh-safe.page.ts'
import { frameOf, showPage } from './testing.ts'

const SHELL = 'https://member.bilibili.com/platform/upload-manager/opus'

const EDITOR = '<input placeholder="标题"><textarea></textarea>'

const list = (html = '', query = '') =>
  frameOf(
    `src="/opus/management" data-url="https://member.bilibili.com/opus/management/opus${query}"`,
    html,
  )

test.each([
  ['a list with an untouched search box', '<input value="字"><textarea hidden></textarea>', true],
  ['our own notice', '<div id="vyr-publishing-error" role="dialog">字</div>', true],
  ["Bilibili's own list frame", list(), true],
  ['a chat in which nobody has written', '<textarea></textarea>', true],
  ['one in which somebody writes', '<div contenteditable="true">字</div>', false],
  ['an editor', EDITOR, false],
  ['a dialog', '<div aria-modal="true">字</div>', false],
  ['a password field', '<input type="password">', false],
  ['any other frame', frameOf('src="/other"'), false],
  ['a second frame', list() + frameOf(''), false],
  ['a list frame of drafts', list('', '?tab=Draft'), false],
  ['an editor in the list frame', list(EDITOR), false],
  ['a frame in the list frame', list('<iframe></iframe>'), false],
])('whether %s may be reloaded', async (_what, html, isSafe) => {
  await showPage(SHELL, html)
  expect(publishingWaitRefreshSafe()).toBe(isSafe)
})

test.each<[string, string, (field: HTMLInputElement) => unknown]>([
  ['typed', '<input>', (field) => (field.value = '字')],
  ['ticked', '<input type="checkbox" value="1">', (field) => (field.checked = true)],
  ['ticked', '<input type="radio">', (field) => (field.checked = true)],
  ['chosen', '<select><option selected>1<option>2</select>', (field) => (field.value = '2')],
  [
    'chosen',
    '<select><option disabled>1<option>2<option>3</select>',
    (field) => (field.value = '3'),
  ],
  ['focused', '<button>字</button>', (field) => field.focus()],
])('what the user has %s is not reloaded away', async (_what, html, touch) => {
  await showPage(SHELL, html)
  expect(publishingWaitRefreshSafe()).toBe(true)
  touch(document.body.firstElementChild as HTMLInputElement)
  expect(publishingWaitRefreshSafe()).toBe(false)
})

test("a choice in a framework's list, which shows it by script, may be reloaded away", async () => {
  await showPage(SHELL, '<input readonly>')
  Object.assign(document.body.firstElementChild as HTMLInputElement, { value: '全部作品' })
  expect(publishingWaitRefreshSafe()).toBe(true)
})

test('the list frame counts in its own shell only', async () => {
  await showPage('https://member.bilibili.com/platform/home', list())
  expect(publishingWaitRefreshSafe()).toBe(false)
})
