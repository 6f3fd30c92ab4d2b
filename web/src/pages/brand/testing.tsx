import type { ReactNode } from 'react'
import { MemoryRouter, Route, Routes } from 'react-router'
import { onTestFinished, vi } from 'vitest'
import { cleanup, render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { useStandIn as startStandIn } from '../../api/testing/stand-in.ts'

/** Signs in to a new stand-in of the service. */
export async function signedIn(account: 'user' | 'shop' = 'user') {
  const requests: Request[] = []
  // A fast clock: paid work takes the service's time.
  const begun = Date.now()
  const service = startStandIn({
    clock: () => begun + (Date.now() - begun) * 50,
    onRequest: (request) => requests.push(request),
  })
  onTestFinished(() => {
    vi.unstubAllGlobals()
    vi.restoreAllMocks()
    sessionStorage.clear()
    localStorage.clear()
  })
  await service.signIn(account)
  const ledgerLength = service.store.ledger.length

  return {
    ...service,
    /** Key and body of each write to an address that ends like this. */
    writesTo: (ending: string) =>
      Promise.all(
        requests
          .filter(({ method, url }) => method !== 'GET' && url.endsWith(ending))
          .map(async (request) => ({
            key: request.headers.get('Idempotency-Key'),
            body: await request.clone().text(),
          })),
      ),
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

export function see(text: string) {
  return vi.waitFor(() => page.getByText(text).first().element(), { timeout: 15_000 })
}
