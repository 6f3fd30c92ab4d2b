import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { ModalDialog } from '../dialogs/ModalDialog.tsx'
import { InlineForm } from './InlineForm.tsx'

test('Escape leaves the form only: not its dialog, not while it is busy, not while syllables are typed', async () => {
  const [onCancel, onClose, onSubmit] = [vi.fn(), vi.fn(), vi.fn()]
  const view = (busy: boolean) => (
    <ModalDialog title="分类" onClose={onClose}>
      <InlineForm busy={busy} onSubmit={onSubmit} onCancel={onCancel}>
        <input data-autofocus />
      </InlineForm>
    </ModalDialog>
  )
  const screen = await render(view(true))
  await userEvent.keyboard('{Escape}{Enter}')
  await screen.rerender(view(false))
  const composing = { key: 'Escape', isComposing: true, bubbles: true }
  page.getByRole('textbox').element().dispatchEvent(new KeyboardEvent('keydown', composing))
  expect(onCancel).not.toHaveBeenCalled()

  await userEvent.keyboard('{Escape}')
  expect(onCancel).toHaveBeenCalledOnce()
  expect(onClose).not.toHaveBeenCalled()
  expect(onSubmit).not.toHaveBeenCalled()
})
