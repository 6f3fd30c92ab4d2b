import { StrictMode, type ReactNode } from 'react'
import { expect } from 'vitest'
import { page } from 'vitest/browser'
import { DEMO_IDS } from '../../../../service/seed/accounts.ts'
import { HOUR_MS } from '../../domain/time/durations.ts'
import * as pages from '../../features/testing/open-page.tsx'
import { MediaBalancePage } from './MediaBalancePage.tsx'
import { OfficialMediaAdminPage } from './OfficialMediaAdminPage.tsx'
import { OfficialMediaApiSettings } from './OfficialMediaApiSettings.tsx'
import { OfficialMediaPlacement } from './OfficialMediaPlacement.tsx'

const PAGES: Record<string, ReactNode> = {
  '/ledger': <MediaBalancePage />,
  '/orders': <OfficialMediaPlacement view="progress" />,
  '/official-media/:category': <OfficialMediaPlacement />,
  '/admin': <OfficialMediaAdminPage />,
  '/supplier': <OfficialMediaApiSettings />,
}

/** Signs in to a new stand-in of the service, whose time stands still. */
export async function signedIn(account: 'user' | 'platform') {
  // Quotes expire by the browser's clock too, so the service is well ahead of it.
  const service = await pages.signedIn(account, { begin: Date.now() + HOUR_MS, speed: 0 })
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

/** Shows the page of an address anew, as a reload does. */
export const open = (address: string) => pages.open(PAGES, address, StrictMode)

export const tick = (name: string) => page.getByRole('checkbox', { name }).click()
