import { Fragment, isValidElement, type ReactElement, type ReactNode, type StrictMode } from 'react'
import { MemoryRouter, Route, Routes } from 'react-router'
import { cleanup, render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { balanceOf, type Asset } from '../../../../service/families/funds/money.ts'
import { ThemeProvider } from '../../ui/theme.tsx'
import { WalletProvider } from '../wallets/WalletProvider.tsx'
import { recordedStandIn, type StandInClock } from './recorded-stand-in.ts'

/** One that every address shows, or several by their paths. */
type Pages = ReactElement | Readonly<Record<string, ReactNode>>

type Service = Awaited<ReturnType<typeof signedIn>>

interface Opening {
  as?: Parameters<typeof signedIn>[0]
  clock?: StandInClock
  address?: string
  /** What the service must hold before. */
  arrange?: (service: Service) => void
}

/** Signs in to a new stand-in of the service and shows a page, in the way of all pages' tests. */
export async function openPage(
  pages: Pages,
  { as = 'user', clock, address, arrange }: Opening = {},
) {
  const service = await signedIn(as, clock)
  arrange?.(service)
  await open(pages, address)
  return service
}

/** The first half, for a test that opens its page later, or several in turn. */
export async function signedIn(
  as: 'platform' | 'agent' | 'partner' | 'user' | 'shop' | 'client',
  clock?: StandInClock,
) {
  const service = recordedStandIn(clock)
  await page.viewport(1440, 960)
  await service.signIn(as)
  return {
    ...service,
    balance: (accountId: string, asset: Asset = 'credit') =>
      balanceOf(service.store, accountId, asset),
  }
}

/**
 * The second half: shows a page anew, as a reload does. In `StrictMode` every page asks twice, so that
 * a fault for one request is not enough.
 */
export async function open(
  pages: Pages,
  address = '/',
  Mode: typeof StrictMode | typeof Fragment = Fragment,
): Promise<void> {
  const routes = isValidElement(pages) ? { '*': pages } : pages
  await cleanup()
  await render(
    <Mode>
      <ThemeProvider>
        <MemoryRouter initialEntries={[address]}>
          <WalletProvider>
            <Routes>
              {Object.entries(routes).map(([path, element]) => (
                <Route key={path} path={path} element={element} />
              ))}
            </Routes>
          </WalletProvider>
        </MemoryRouter>
      </ThemeProvider>
    </Mode>,
  )
}
