import { MemoryRouter, Route, Routes } from 'react-router'
import { expect, onTestFinished, vi } from 'vitest'
import { cleanup, render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { websiteOf } from '../../../../../service/families/website/website-records.ts'
import { DEMO_IDS } from '../../../../../service/seed/accounts.ts'
import { useStandIn as startStandIn } from '../../../api/testing/stand-in.ts'
import { WebsitePreviewPage } from '../preview/WebsitePreviewPage.tsx'
import { SitePage } from '../SitePage.tsx'
import { WebsitePage } from '../WebsitePage.tsx'
import '../../../styles/index.css'

/** The demo brand, signed in to a service whose time passes only in `finishPaidWork`. */
export async function websiteOwner() {
  const requests: Request[] = []
  let now = Date.now()
  const service = startStandIn({ clock: () => now, onRequest: (request) => requests.push(request) })
  onTestFinished(() => {
    sessionStorage.clear()
    localStorage.clear()
    vi.unstubAllGlobals()
  })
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
    website: () => websiteOf(service.store, DEMO_IDS.user),
    /** The request ids of the writes to an address that ends like this. */
    keysSentTo: (ending: string) =>
      requests
        .filter(({ method, url }) => method !== 'GET' && url.endsWith(ending))
        .map(({ headers }) => headers.get('Idempotency-Key')),
    paid: () => ledger.slice(entriesBefore).reduce((sum, { cents }) => sum - cents / 100, 0),
    paidWorkStarted,
    finishPaidWork: async () => {
      await paidWorkStarted()
      now += 20_000
    },
  }
}

/** Opens an address anew, as a reload does. */
export async function visit(address: string) {
  await cleanup()
  await render(
    <MemoryRouter initialEntries={[address]}>
      <Routes>
        <Route path="/website" element={<WebsitePage />} />
        <Route path="/website/preview" element={<WebsitePreviewPage />} />
        <Route path="/site/:userId" element={<SitePage />} />
      </Routes>
    </MemoryRouter>,
  )
}

export const press = (name: string) => page.getByRole('button', { name }).first().click()

export const agree = (name: string) =>
  page.getByRole('dialog').getByRole('button', { name, exact: true }).click()

export const shows = (text: string) => vi.waitFor(() => page.getByText(text).first().element())
