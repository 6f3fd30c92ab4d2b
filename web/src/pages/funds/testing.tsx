import { StrictMode } from 'react'
import { MemoryRouter, Route, Routes } from 'react-router'
import { expect } from 'vitest'
import { cleanup, render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { DEMO_IDS } from '../../../../service/seed/accounts.ts'
import { HOUR_MS } from '../../domain/time/durations.ts'
import { stillStandIn } from '../../features/testing/recorded-stand-in.ts'
import { WalletProvider } from '../../features/wallets/WalletProvider.tsx'
import { MediaBalancePage } from './MediaBalancePage.tsx'
import { OfficialMediaAdminPage } from './OfficialMediaAdminPage.tsx'
import { OfficialMediaApiSettings } from './OfficialMediaApiSettings.tsx'
import { OfficialMediaPlacement } from './OfficialMediaPlacement.tsx'

/** Signs in to a new stand-in of the service, whose time stands still. */
export async function signedIn(account: 'user' | 'platform') {
  // Quotes expire by the browser's clock too, so the service is well ahead of it.
  const service = stillStandIn(Date.now() + HOUR_MS)
  await service.signIn(account)
  const { ledger, wallets } = service.store
  const seeded = ledger.length

  return {
    ...service,
    /** What has moved since the start, once the brand's wallet is found to be its ledger's sum. */
    movements: () => {
      const own = ledger.filter((one) => one.accountId === DEMO_IDS.user && one.asset === 'media')
      expect(wallets.get(`${DEMO_IDS.user}/media`)).toMatchObject({
        balanceCents: own.reduce((sum, { cents }) => sum + cents, 0),
        heldCents: own.reduce((sum, { heldCents = 0 }) => sum + heldCents, 0),
      })
      return ledger.slice(seeded).map(({ type, cents, heldCents }) => [type, cents, heldCents])
    },
  }
}

/** Shows a page anew, as a reload does. */
export async function open(address: string) {
  await cleanup()
  await render(
    <StrictMode>
      <MemoryRouter initialEntries={[address]}>
        <WalletProvider>
          <Routes>
            <Route path="/ledger" element={<MediaBalancePage />} />
            <Route path="/orders" element={<OfficialMediaPlacement view="progress" />} />
            <Route path="/official-media/:category" element={<OfficialMediaPlacement />} />
            <Route path="/admin" element={<OfficialMediaAdminPage />} />
            <Route path="/supplier" element={<OfficialMediaApiSettings />} />
          </Routes>
        </WalletProvider>
      </MemoryRouter>
    </StrictMode>,
  )
}

export const tick = (name: string) => page.getByRole('checkbox', { name }).click()
