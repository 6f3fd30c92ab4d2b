import type { ReactNode } from 'react'
import { MemoryRouter, Route, Routes } from 'react-router'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { CREDIT_COSTS } from '../../../../service/families/funds/credit-costs.ts'
import { DEMO_IDS } from '../../../../service/seed/accounts.ts'
import { stillStandIn } from '../../features/testing/recorded-stand-in.ts'
import { ThemeProvider } from '../../ui/theme.tsx'

export const button = (name: string | RegExp) => page.getByRole('button', { name })

/** Shows a page to the demo's web user. The service's time stands still until `finishWork`. */
export async function openPage(element: ReactNode, address = '/', route = '*') {
  const service = stillStandIn()
  await service.signIn('user')
  const seeded = service.store.paidRequests.length
  const show = () =>
    render(
      <ThemeProvider>
        <MemoryRouter initialEntries={[address]}>
          <Routes>
            <Route path={route} element={element} />
          </Routes>
        </MemoryRouter>
      </ThemeProvider>,
    )
  let view = await show()

  return {
    ...service,
    /** The paid work that the service has taken on. */
    charged: () => service.store.paidRequests.slice(seeded),
    finishWork: () => service.pass(60_000),
    setPrices: (prices: object) => {
      const costs = { ...CREDIT_COSTS, ...prices }
      service.store.creditCosts.set(DEMO_IDS.agent, costs)
    },
    reload: async () => {
      await view.unmount()
      view = await show()
    },
  }
}
