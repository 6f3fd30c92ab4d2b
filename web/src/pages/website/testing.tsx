import '../../styles/index.css'
import { StrictMode, type ReactNode } from 'react'
import { expect } from 'vitest'
import { page } from 'vitest/browser'
import { websiteOf } from '../../../../service/families/website/website-records.ts'
import { DEMO_IDS } from '../../../../service/seed/accounts.ts'
import * as pages from '../../features/testing/open-page.tsx'
import { DomainAdminPage } from './DomainAdminPage.tsx'
import { WebsitePreviewPage } from './preview/WebsitePreviewPage.tsx'
import { SitePage } from './SitePage.tsx'
import { WebsitePage } from './WebsitePage.tsx'

const MONDAY_MORNING = Date.parse('2026-03-02T08:00:00+08:00')

const PAGES: Record<string, ReactNode> = {
  '/website': <WebsitePage />,
  '/website/preview': <WebsitePreviewPage />,
  '/site/:userId': <SitePage />,
  '/domain-requests': <DomainAdminPage />,
}

/** Signs the demo brand in to a new stand-in of the service, whose time stands still. */
export async function brandSignedIn() {
  const service = await pages.signedIn('user', { begin: MONDAY_MORNING, speed: 0 })
  const { ledger, paidRequests } = service.store
  const entriesBefore = ledger.length
  const paidWorkStarted = () =>
    expect
      .poll(() =>
        paidRequests.some(({ kind, completedAt }) => kind.startsWith('website') && !completedAt),
      )
      .toBe(true)

  return {
    ...service,
    get website() {
      return websiteOf(service.store, DEMO_IDS.user)
    },
    /** A page of the brand's site, as a visitor gets it. */
    visit: async (path = '') => (await service.fetch(`/site/${DEMO_IDS.user}${path}`)).text(),
    paid: () => ledger.slice(entriesBefore).reduce((sum, { cents }) => sum - cents / 100, 0),
    paidWorkStarted,
    finishPaidWork: async () => {
      await paidWorkStarted()
      service.pass(20_000)
    },
  }
}

/** Shows the page of an address anew, as a reload does. */
export const open = (address: string) => pages.open(PAGES, address, StrictMode)

export const press = (name: string) => page.getByRole('button', { name }).first().click()

export const agree = (name: string) =>
  page.getByRole('dialog').getByRole('button', { name, exact: true }).click()
