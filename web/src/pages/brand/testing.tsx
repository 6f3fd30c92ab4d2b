import type { ReactNode } from 'react'
import { MemoryRouter, Route, Routes } from 'react-router'
import { cleanup, render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { recordedStandIn } from '../../features/testing/recorded-stand-in.ts'

/** Signs in to a new stand-in of the service. */
export async function signedIn(account: 'user' | 'shop' = 'user') {
  // A fast clock: paid work takes the service's time.
  const begun = Date.now()
  const service = recordedStandIn(() => begun + (Date.now() - begun) * 50)
  await service.signIn(account)
  const ledgerLength = service.store.ledger.length

  return {
    ...service,
    creditsSpent: () =>
      service.store.ledger.slice(ledgerLength).reduce((sum, { cents }) => sum - cents / 100, 0),
  }
}

/** Shows a page anew, as a reload does. Any other page shows only "elsewhere". */
export async function open(element: ReactNode, address = '/page', route = '/page') {
  await cleanup()
  await render(
    <MemoryRouter initialEntries={[address]}>
      <Routes>
        <Route path={route} element={element} />
        <Route path="*" element="elsewhere" />
      </Routes>
    </MemoryRouter>,
  )
}

export const button = (name: string) => page.getByRole('button', { name })
