import type { ReactNode } from 'react'
import { MemoryRouter, Route, Routes } from 'react-router'
import { vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { CREDIT_COSTS } from '../../../../service/families/funds/credit-costs.ts'
import { DEMO_IDS } from '../../../../service/seed/accounts.ts'
import { useStandIn } from '../../api/testing/stand-in.ts'
import { ThemeProvider } from '../../ui/theme.tsx'

export const button = (name: string | RegExp) => page.getByRole('button', { name })

/** Closes the dialog that reports an outcome, once it says this. */
export async function acknowledge(outcome: string): Promise<void> {
  await page.getByRole('dialog').filter({ hasText: outcome }).getByText('知道了').click()
}

export function resetBrowser(): void {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  localStorage.clear()
  sessionStorage.clear()
}

/** Shows a page to the demo's web user. The service's time stands still until `finishWork`. */
export async function openPage(element: ReactNode, address = '/', route = '*') {
  let now = Date.now()
  const writes: { path: string; key: string | null }[] = []
  // oxlint-disable-next-line react/rules-of-hooks -- no hook, in spite of its name
  const service = useStandIn({
    clock: () => now,
    onRequest: (request) => {
      if (request.method === 'GET') return
      const key = request.headers.get('idempotency-key')
      writes.push({ path: new URL(request.url).pathname, key })
    },
  })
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
    /** The request ids of the writes to a path, in order. */
    keysSentTo: (path: string) =>
      writes.filter((write) => write.path === path).map(({ key }) => key),
    /** The paid work that the service has taken on. */
    charged: () => service.store.paidRequests.slice(seeded),
    finishWork: () => {
      now += 60_000
    },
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
