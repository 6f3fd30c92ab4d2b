import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { forgetDialogExit, hasLeftDialog, watchDialogExit } from './dialog-exit.ts'

const NAME = '__vyrTestExit'

beforeEach(() => {
  Reflect.deleteProperty(globalThis, NAME)
  document.body.innerHTML = `<button>编辑</button><div role="dialog">
    <button class="icon-close"></button><button>取消</button><button>原创</button><button>发布</button></div>`
  const dialogOf = () => document.querySelector('[role=dialog]') ?? undefined
  for (const button of document.querySelectorAll('button')) {
    if (button.textContent !== '原创') button.addEventListener('click', () => dialogOf()?.remove())
  }
  onkeydown = ({ key }) => key === 'Escape' && dialogOf()?.remove()
  watchDialogExit(NAME, dialogOf)
})

const press = (name: string) => page.getByRole('button', { name, exact: true }).click()

test.each<[string, () => Promise<unknown>, boolean]>([
  ['取消', () => press('取消'), true],
  ['the sign that closes it', () => page.getByRole('button').nth(1).click(), true],
  ['Escape', () => userEvent.keyboard('{Escape}'), true],
  ['its publish button', () => press('发布'), false],
  ['a script of the page', async () => document.querySelector('[role=dialog]')?.remove(), false],
  [
    'a script that presses 取消',
    async () => document.querySelectorAll('button')[2]?.click(),
    false,
  ],
  ['a click beside it', () => press('编辑'), false],
])('a dialog left by %s', async (_way, leave, expected) => {
  await press('原创')
  await leave()
  expect(document.querySelector('[role=dialog]')).toBeNull()
  expect(hasLeftDialog(NAME)).toBe(expected)
  forgetDialogExit(NAME)
  expect(hasLeftDialog(NAME)).toBe(false)
})
