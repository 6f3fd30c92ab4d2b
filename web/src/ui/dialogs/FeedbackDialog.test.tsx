import '../../styles/index.css'
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { FeedbackDialog, useNotify } from './FeedbackDialog.tsx'
import { InlineMessage } from '../status/InlineMessage.tsx'

test('a notice is a failure unless said otherwise, and a later one takes its place', async () => {
  function Page() {
    const { notify, dialog } = useNotify()
    return (
      <>
        <button onClick={() => notify('余额读取失败')}>读取</button>
        <button onClick={() => notify('已保存', true)}>保存</button>
        {dialog}
      </>
    )
  }
  await render(<Page />)
  await expect.element(page.getByRole('button', { name: '保存' })).toBeVisible()
  const save = page.getByRole('button', { name: '保存' }).element() as HTMLElement
  await page.getByRole('button', { name: '读取' }).click()
  await expect.element(page.getByRole('dialog', { name: '操作未完成' })).toBeVisible()
  await expect.element(page.getByRole('alert')).toHaveTextContent('余额读取失败')

  save.click() // as a late reply would, while the notice is open
  await expect.element(page.getByRole('dialog', { name: '操作完成' })).toBeVisible()
  await expect.element(page.getByRole('status')).toHaveTextContent('已保存')
  await expect.element(page.getByRole('button', { name: '知道了' })).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})

test('an empty message shows nothing, not even an empty dialog', async () => {
  const { container } = await render(<InlineMessage text="" ok onDismiss={() => {}} />)
  expect(container.childElementCount).toBe(0)
  expect(document.querySelector('dialog')).toBeNull()
})

test('a long notice opens at its beginning, although its button has the focus', async () => {
  const text = Array.from({ length: 99 }, (_, index) => `第 ${index + 1} 行`).join('\n')
  await render(<FeedbackDialog ok text={text} onClose={() => {}} />)
  await expect.element(page.getByRole('button', { name: '知道了' })).toHaveFocus()
  expect(document.querySelector('.vyr-feedback-content')?.scrollTop).toBe(0)
})
