import type { ReactNode } from 'react'
import { MemoryRouter, Route, Routes } from 'react-router'
import { onTestFinished } from 'vitest'
import { render } from 'vitest-browser-react'
import type { DemoService } from '../../../../../service/app.ts'
import { recordedStandIn } from '../../../features/testing/recorded-stand-in.ts'
import { clearSession } from '../../../session/session-store.ts'
import { ThemeProvider } from '../../../ui/theme.tsx'

interface Opening {
  as?: 'user' | 'shop' | 'client' | 'agent'
  arrange?: (service: DemoService) => void
}

/** Opens an address of some routes against a new stand-in of the service. */
export async function openPage(
  address: string,
  routes: Record<string, ReactNode>,
  { as = 'user', arrange }: Opening = {},
) {
  // Registered first, so it runs last: a page that still polled would be sent to the sign-in.
  onTestFinished(() => clearSession())
  const service = recordedStandIn()
  await service.signIn(as)
  arrange?.(service)
  const pageAt = (entry: string) => (
    <ThemeProvider>
      <MemoryRouter key={crypto.randomUUID()} initialEntries={[entry]}>
        <Routes>
          {Object.entries(routes).map(([path, element]) => (
            <Route key={path} path={path} element={element} />
          ))}
        </Routes>
      </MemoryRouter>
    </ThemeProvider>
  )
  const view = await render(pageAt(address))
  const goTo = (entry: string) => view.rerender(pageAt(entry))
  /** The bodies of all requests of a verb whose path ends like this. */
  const sent = (method: string, ending: string) =>
    Promise.all(
      service.requests
        .filter((request) => request.method === method && request.url.endsWith(ending))
        .map((request) => request.clone().json() as Promise<Record<string, unknown>>),
    )
  return { ...service, sent, goTo }
}
