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
    /** With the bodies read as JSON. */
    writesTo: async (ending: string) => {
      const writes = await service.writesTo(ending)
      return writes.map(({ key, body }) => ({
        key,
        body: JSON.parse(body) as Record<string, unknown>,
      }))
    },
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

export function button(name: string, within: Pick<Locator, 'getByRole'> = page) {
  return within.getByRole('button', { name, exact: true }).first()
}

export const rowOf = (text: string) =>
  page
    .getByRole('row')
    .filter({ has: page.getByText(text, { exact: true }) })
    .first()

export const see = (text: string) =>
  expect.element(page.getByText(text).first()).toBeInTheDocument()

/** Two clicks before anything is drawn again. */
export async function clickTwice(target: Locator): Promise<void> {
  await expect.element(target).toBeEnabled()
  const element = target.element() as HTMLElement
  element.click()
  element.click()
}
