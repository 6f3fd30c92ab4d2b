import { useState } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { Button } from '../controls/Button.tsx'
import { useAction } from '../hooks/use-action.ts'
import { InlineMessage } from '../status/InlineMessage.tsx'
import { ModalDialog } from './ModalDialog.tsx'

function Opener({ name, busy = false }: { name: string; busy?: boolean }) {
  const [open, setOpen] = useState(false)
  return (
    <>
      <button onClick={() => setOpen(true)}>{`打开${name}`}</button>
      {open && (
        <ModalDialog title={name} busy={busy} onClose={() => setOpen(false)}>
          <input aria-label={`${name}名称`} data-autofocus />
          <Opener name={`${name}内`} />
        </ModalDialog>
      )}
    </>
  )
}

const dialog = (name: string) => page.getByRole('dialog', { name, exact: true })
const open = (name: string) =>
  page.getByRole('button', { name: `打开${name}`, exact: true }).click()

test('the marked field has the focus, and each Escape closes the top dialog and goes back to its opener', async () => {
  await render(<Opener name="表单" />)
  await open('表单')
  await expect.element(page.getByLabelText('表单名称')).toHaveFocus()

  await open('表单内')
  await userEvent.keyboard('{Escape}')
  await expect.element(dialog('表单内')).not.toBeInTheDocument()
  await expect.element(page.getByRole('button', { name: '打开表单内' })).toHaveFocus()

  await userEvent.keyboard('{Escape}')
  await expect.element(dialog('表单')).not.toBeInTheDocument()
  await expect.element(page.getByRole('button', { name: '打开表单' })).toHaveFocus()
})

test('while its owner is busy the dialog stays, however often Escape is pressed', async () => {
  const screen = await render(<Opener name="表单" busy />)
  await open('表单')
  // The browser closes a dialog by itself when Escape follows Escape without another input between.
  await userEvent.keyboard('{Escape}{Escape}{Escape}')
  await expect.element(dialog('表单')).toBeVisible()
  expect(document.querySelectorAll('dialog:modal')).toHaveLength(1)
  await expect.element(page.getByRole('button', { name: '关闭提示' })).toBeDisabled()

  await screen.rerender(<Opener name="表单" />)
  await userEvent.keyboard('{Escape}')
  await expect.element(dialog('表单')).not.toBeInTheDocument()
})

test.each(['关闭提示', '取消'])(
  'who has waited too long for an answer leaves by “%s”, and the page is free again',
  async (exit) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    onTestFinished(() => void vi.useRealTimers())
    const list = { reload: vi.fn() }
    function Page() {
      const [isOpen, setOpen] = useState(false)
      const { run, busy, message } = useAction([list])
      const close = () => setOpen(false)
      const save = () => void run('保存失败', (step) => step(() => new Promise<void>(() => {})))
      return (
        <>
          <Button disabled={busy} onClick={() => setOpen(true)}>
            编辑
          </Button>
          <InlineMessage {...message} />
          {isOpen && (
            <ModalDialog title="表单" busy={busy} onClose={close}>
              <Button disabled={busy} onClick={close}>
                取消
              </Button>
              <Button disabled={busy} onClick={save}>
                保存
              </Button>
            </ModalDialog>
          )}
        </>
      )
    }
    await render(<Page />)
    await page.getByRole('button', { name: '编辑' }).click()
    await page.getByRole('button', { name: '保存' }).click()
    await expect.element(page.getByRole('button', { name: exit })).toBeDisabled()
    vi.advanceTimersByTime(20_000)
    await expect.element(dialog('表单')).toHaveTextContent('可以先关闭这里，稍后核对结果')
    await expect.element(page.getByRole('button', { name: '保存' })).toBeDisabled()
    await page.getByRole('button', { name: exit }).click()
    await expect.element(dialog('表单')).not.toBeInTheDocument()
    await expect.element(page.getByRole('button', { name: '编辑' })).toBeEnabled()
    await expect.element(page.getByRole('alert')).toHaveTextContent('刚才的操作可能已经生效')
    expect(list.reload).toHaveBeenCalledTimes(1)
  },
)

test('a cancelled file choice inside the dialog does not close it', async () => {
  await render(<Opener name="表单" />)
  await open('表单')
  page
    .getByLabelText('表单名称')
    .element()
    .dispatchEvent(new Event('cancel', { bubbles: true }))
  await expect.element(dialog('表单')).toBeVisible()
})

test.each([
  ['to an opener that was disabled while the dialog was open', false, '开始'],
  ['nowhere behind another dialog that is still open', true, '关闭提示'],
])('the focus returns %s', async (_where, covered, focused) => {
  function Page() {
    const [step, setStep] = useState(0)
    return (
      <>
        <button disabled={step === 1} onClick={() => setStep(1)}>
          开始
        </button>
        {covered && step > 0 && (
          <ModalDialog title="底层" onClose={() => {}}>
            底层
          </ModalDialog>
        )}
        {step === 1 && (
          <ModalDialog title="上层" onClose={() => setStep(2)}>
            上层
          </ModalDialog>
        )}
      </>
    )
  }
  await render(<Page />)
  await page.getByRole('button', { name: '开始' }).click()
  await userEvent.keyboard('{Escape}')
  await expect.element(dialog('上层')).not.toBeInTheDocument()
  await expect.element(page.getByRole('button', { name: focused })).toHaveFocus()
})

test.each([
  ['leaves a dialog that allows it', { closeOnBackdrop: true }, 1],
  ['leaves no busy dialog', { closeOnBackdrop: true, busy: true }, 0],
  ['leaves no other dialog', {}, 0],
])('a click on the backdrop %s, and takes no focus', async (_case, props, closes) => {
  const onClose = vi.fn()
  await render(
    <ModalDialog title="相册" width={200} onClose={onClose} {...props}>
      <button data-autofocus>知道了</button>
    </ModalDialog>,
  )
  await userEvent.click(document.documentElement, { position: { x: 1, y: 1 }, force: true })
  expect(onClose).toHaveBeenCalledTimes(closes)
  await expect.element(page.getByRole('button', { name: '知道了' })).toHaveFocus()
})

test('the double click that opens a dialog does not leave it again', async () => {
  function Page() {
    const [isOpen, setOpen] = useState(false)
    return (
      <>
        <button onClick={() => setOpen(true)}>查看</button>
        {isOpen && (
          <ModalDialog title="相册" width={200} closeOnBackdrop onClose={() => setOpen(false)}>
            图片
          </ModalDialog>
        )}
      </>
    )
  }
  await render(<Page />)
  await page.getByRole('button', { name: '查看' }).dblClick({ delay: 50 })
  await expect.element(dialog('相册')).toBeVisible()
})
