import { useState, type SyntheticEvent } from 'react'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { SearchBox } from './SearchBox.tsx'

test('reports every change, submits no form, and gives the focus back when it is cleared', async () => {
  const onSubmit = vi.fn<(event: SyntheticEvent) => void>((event) => event.preventDefault())
  function Page() {
    const [text, setText] = useState('')
    return (
      <form onSubmit={onSubmit}>
        <SearchBox value={text} onChange={setText} placeholder="搜索文章" maxLength={3} />
        <output>{text}</output>
      </form>
    )
  }
  await render(<Page />)
  const field = page.getByRole('searchbox', { name: '搜索文章' })
  await expect.element(page.getByRole('button', { name: '清空搜索' })).not.toBeInTheDocument()

  await field.click()
  await userEvent.keyboard('abcd{Enter}')
  await expect.element(page.getByRole('status')).toHaveTextContent('abc')
  expect(onSubmit).not.toHaveBeenCalled()

  await page.getByRole('button', { name: '清空搜索' }).click()
  await expect.element(field).toHaveValue('')
  await expect.element(field).toHaveFocus()
})
