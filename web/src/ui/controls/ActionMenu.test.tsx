import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { ActionMenu } from './ActionMenu.tsx'

test('arrows pass over what is disabled, and a choice closes the menu and returns to its button', async () => {
  const chosen = vi.fn()
  const actions = ['归档', '重试', '删除'].map((label) => ({
    label,
    disabled: label === '重试',
    onSelect: () => chosen(label),
  }))
  await render(<ActionMenu actions={actions} />)
  const opener = page.getByRole('button', { name: '更多' })
  await opener.click()
  await expect.element(page.getByRole('menuitem', { name: '归档' })).toHaveFocus()

  await userEvent.keyboard('{ArrowDown}{Enter}')
  expect(chosen.mock.calls).toEqual([['删除']])
  await expect.element(opener).toHaveFocus()
  await expect.element(opener).toHaveAttribute('aria-expanded', 'false')
})
