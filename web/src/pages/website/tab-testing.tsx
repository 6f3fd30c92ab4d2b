import { StrictMode } from 'react'
import { MemoryRouter, Route, Routes } from 'react-router'
import { expect, onTestFinished, vi } from 'vitest'
import { cleanup, render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { DEMO_IDS } from '../../../../service/seed/accounts.ts'
import { useStandIn as startStandIn } from '../../api/testing/stand-in.ts'
import { DomainAdminPage } from './DomainAdminPage.tsx'
import { WebsitePage } from './WebsitePage.tsx'

/** Signs the demo brand in to a new stand-in of the service, whose time moves only with `pass`. */
export async function brandSignedIn() {
  const requests: Request[] = []
  let now = Date.parse('2026-03-02T08:00:00+08:00')
  const service = startStandIn({ clock: () => now, onRequest: (request) => requests.push(request) })
  onTestFinished(async () => {
    await cleanup()
    vi.unstubAllGlobals()
    vi.restoreAllMocks()
    sessionStorage.clear()
    localStorage.clear()
  })
  await service.signIn('user')

  return {
    ...service,
    requests,
    website: service.store.websites.get(DEMO_IDS.user)!,
    pass: (ms: number) => (now += ms),
    /** Key and body of each write to an address that ends like this. */
    writesTo: (ending: string) =>
      Promise.all(
        requests
          .filter(({ method, url }) => method !== 'GET' && url.endsWith(ending))
          .map(async (request) => ({
            key: request.headers.get('Idempotency-Key'),
            body: (await request.clone().json()) as Record<string, unknown>,
          })),
      ),
    /** A page of the brand's site, as a visitor gets it. */
    visit: async (path = '') => (await service.fetch(`/site/${DEMO_IDS.user}${path}`)).text(),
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
          <Route path="/domain-requests" element={<DomainAdminPage />} />
        </Routes>
      </MemoryRouter>
    </StrictMode>,
  )
}

export const button = (name: string) => page.getByRole('button', { name, exact: true })
export const field = (name: string) => page.getByRole('textbox', { name, exact: true })
export const see = (text: string) => expect.element(page.getByText(text).first()).toBeVisible()

/** Reads the dialog with this text and closes it. */
export async function acknowledge(text: string) {
  await page.getByRole('dialog').filter({ hasText: text }).getByText('知道了').click()
}
