import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { returnFocusToEnabledControls } from './disabled-focus.ts'

test('a control that was disabled for a while has the focus again, unless the user left it', async () => {
  returnFocusToEnabledControls()
  document.body.innerHTML = '<form><fieldset><input></fieldset></form><p>elsewhere</p>'
  const [fieldset, input] = [document.querySelector('fieldset')!, document.querySelector('input')!]
  const disableForAWhile = async () => {
    fieldset.disabled = true
    await expect.poll(() => document.activeElement).toBe(document.body)
  }

  input.focus()
  await disableForAWhile()
  fieldset.disabled = false
  await expect.poll(() => document.activeElement).toBe(input)

  await disableForAWhile()
  await userEvent.click(document.querySelector('p')!)
  fieldset.disabled = false
  await new Promise((resolve) => requestAnimationFrame(resolve))
  expect(document.activeElement).toBe(document.body)
})
