import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { useConfirm } from './ConfirmDialog.tsx'

type Confirm = ReturnType<typeof useConfirm>['confirm']

async function renderPage() {
  let confirm!: Confirm
  function Page() {
    const confirmer = useConfirm()
    confirm = confirmer.confirm
    return <main>{confirmer.dialog}</main>
  }
  const screen = await render(<Page />)
  return { ask: (...request: Parameters<Confirm>) => confirm(...request), leave: screen.unmount }
}

const DELETION = { title: '删除分类', message: '不可恢复', confirmLabel: '确认删除', danger: true }

test('a newer question answers the older one with no, and its own focus stands on the safe side', async () => {
  const { ask } = await renderPage()
  const first = ask('现在启动吗？')
  await expect.element(page.getByRole('button', { name: '确定' })).toHaveFocus()

  const second = ask(DELETION)
  await expect.element(page.getByRole('dialog', { name: '删除分类' })).toBeVisible()
  await expect.element(page.getByRole('button', { name: '取消' })).toHaveFocus()
  await expect(first).resolves.toBe(false)

  await page.getByRole('button', { name: '确认删除' }).click()
  await expect(second).resolves.toBe(true)
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})

test('Escape and leaving the page both answer no', async () => {
  const { ask, leave } = await renderPage()
  const escaped = ask(DELETION)
  await expect.element(page.getByRole('dialog')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect(escaped).resolves.toBe(false)

  const left = ask(DELETION)
  await leave()
  await expect(left).resolves.toBe(false)
  await expect(ask(DELETION)).resolves.toBe(false)
})
