import '../../styles/index.css'
import { StrictMode } from 'react'
import { MemoryRouter, Route, Routes } from 'react-router'
import { expect } from 'vitest'
import { cleanup, render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { websiteOf } from '../../../../service/families/website/website-records.ts'
import { DEMO_IDS } from '../../../../service/seed/accounts.ts'
import { stillStandIn } from '../../features/testing/recorded-stand-in.ts'
import { DomainAdminPage } from './DomainAdminPage.tsx'
import { WebsitePreviewPage } from './preview/WebsitePreviewPage.tsx'
import { SitePage } from './SitePage.tsx'
import { WebsitePage } from './WebsitePage.tsx'

const MONDAY_MORNING = Date.parse('2026-03-02T08:00:00+08:00')

/** Signs the demo brand in to a new stand-in of the service, whose time stands still. */
export async function brandSignedIn() {
  const service = stillStandIn(MONDAY_MORNING)
  await page.viewport(1440, 960)
  await service.signIn('user')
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
    writesTo: service.jsonWritesTo,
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

/** Shows a page anew, as a reload does. */
export async function open(address: string) {
  await cleanup()
  await render(
    <StrictMode>
      <MemoryRouter initialEntries={[address]}>
        <Routes>
          <Route path="/website" element={<WebsitePage />} />
          <Route path="/website/preview" element={<WebsitePreviewPage />} />
          <Route path="/site/:userId" element={<SitePage />} />
          <Route path="/domain-requests" element={<DomainAdminPage />} />
        </Routes>
      </MemoryRouter>
    </StrictMode>,
  )
}

export const press = (name: string) => page.getByRole('button', { name }).first().click()

export const agree = (name: string) =>
  page.getByRole('dialog').getByRole('button', { name, exact: true }).click()
