import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { copyText } from './copy-text.ts'
import { ModalDialog } from './dialogs/ModalDialog.tsx'

afterEach(() => vi.restoreAllMocks())

test('copies from inside a modal dialog when the clipboard is refused', async () => {
  vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(
    new DOMException('', 'NotAllowedError'),
  )
  const copied: (string | undefined)[] = []
  document.addEventListener('copy', () => copied.push(getSelection()?.toString()), { once: true })
  let done: Promise<boolean> | undefined

  await render(
    <ModalDialog title="版本信息" onClose={() => {}}>
      <button onClick={() => void (done = copyText('版本 1.2.3'))}>复制</button>
    </ModalDialog>,
  )
  const button = page.getByRole('button', { name: '复制' })
  await button.click()
  await expect(done).resolves.toBe(true)
  expect(copied).toEqual(['版本 1.2.3'])
  await expect.element(button).toHaveFocus()
})
