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

test('reports what an input method has written, not its syllables', async () => {
  const onChange = vi.fn()
  await render(<SearchBox value="" onChange={onChange} ariaLabel="搜索" />)
  const field = page.getByRole('searchbox')
  const element = field.element() as HTMLInputElement
  const compose = async (text: string) => {
    // Past React, which would take the value for its own.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(element, text)
    element.dispatchEvent(new InputEvent('input', { isComposing: true, bubbles: true }))
    await expect.element(field).toHaveValue(text)
  }
  await compose("jing'shui")
  await compose('净水')
  expect(onChange).not.toHaveBeenCalled()
  element.dispatchEvent(new CompositionEvent('compositionend', { bubbles: true }))
  expect(onChange.mock.calls).toEqual([['净水']])
})
