import { expect } from 'vitest'
import { page, type Locator } from 'vitest/browser'

export function buttons(name: string, within: Pick<Locator, 'getByRole'> = page) {
  return within.getByRole('button', { name, exact: true })
}

/** The first of that name. */
export function button(name: string, within: Pick<Locator, 'getByRole'> = page) {
  return buttons(name, within).first()
}

export const rowOf = (text: string) =>
  page
    .getByRole('row')
    .filter({ has: page.getByText(text, { exact: true }) })
    .first()

export const field = (name: string) => page.getByRole('textbox', { name, exact: true })

export const see = (text: string | RegExp) =>
  expect.element(page.getByText(text).first()).toBeVisible()

/** Closes the dialog that reports an outcome, once it says this. */
export async function acknowledge(outcome: string): Promise<void> {
  await page.getByRole('dialog').filter({ hasText: outcome }).getByText('知道了').click()
}

/** Two clicks before anything is drawn again. */
export async function clickTwice(target: Locator): Promise<void> {
  await expect.element(target).toBeEnabled()
  const element = target.element() as HTMLElement
  element.click()
  element.click()
}
