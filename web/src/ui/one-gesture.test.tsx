import { useState } from 'react'
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { Button } from './controls/Button.tsx'

/** Every press brings up the next button in the place of the last. */
function Steps({ quick }: { quick?: boolean }) {
  const [step, setStep] = useState(0)
  return (
    <Button key={step} data-quick={quick} onClick={() => setStep(step + 1)}>
      {`第 ${step} 步`}
    </Button>
  )
}

test.each([
  ['presses only the button that was there', undefined, '第 1 步'],
  ['counts twice where quick clicks are meant', true, '第 2 步'],
])('a double click %s', async (_case, quick, shown) => {
  await render(<Steps quick={quick} />)
  await page.getByRole('button').dblClick()
  await expect.element(page.getByRole('button')).toHaveTextContent(shown)
})

test('an Enter that stays down submits once', async () => {
  let orders = 0
  await render(
    <form
      onSubmit={(event) => {
        event.preventDefault()
        orders += 1
      }}
    >
      <input aria-label="名称" />
      <Button type="submit">生成</Button>
    </form>,
  )
  await page.getByRole('textbox').click()
  await userEvent.keyboard('{Enter>5/}')
  expect(orders).toBe(1)
})

test('an Enter pressed twice opens a dialog and sends nothing from it', async () => {
  await render(
    <>
      <Button>扣除</Button>
      <dialog open>
        <input defaultValue="10" />
      </dialog>
    </>,
  )
  const enter = { key: 'Enter', bubbles: true, cancelable: true }
  const press = (element: Element) => element.dispatchEvent(new KeyboardEvent('keydown', enter))
  const amount = document.querySelector('input')!
  press(document.querySelector('button')!)
  expect([press(amount), press(amount)]).toEqual([false, false])
  amount.dispatchEvent(new InputEvent('input', { bubbles: true }))
  expect(press(amount)).toBe(true)
})
