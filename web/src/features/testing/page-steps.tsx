import type { ReactNode } from 'react'
import { MemoryRouter } from 'react-router'
import { expect } from 'vitest'
import { cleanup, render } from 'vitest-browser-react'
import { page, type Locator } from 'vitest/browser'
import { balanceOf, type Asset } from '../../../../service/families/funds/money.ts'
import { WalletProvider } from '../wallets/WalletProvider.tsx'
import { recordedStandIn } from './recorded-stand-in.ts'

/** Signs an operator in to a new stand-in of the service. */
export async function signedIn(operator: 'platform' | 'agent' | 'partner' | 'user' | 'client') {
  const service = recordedStandIn()
  await page.viewport(1440, 960)
  await service.signIn(operator)

  return {
    ...service,
    balance: (accountId: string, asset: Asset = 'credit') =>
      balanceOf(service.store, accountId, asset),
    writesTo: service.jsonWritesTo,
  }
}

/** Shows a page anew, as a reload does. */
export async function open(element: ReactNode): Promise<void> {
  await cleanup()
  await render(
    <MemoryRouter>
      <WalletProvider>{element}</WalletProvider>
    </MemoryRouter>,
  )
}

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
