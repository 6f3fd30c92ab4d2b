import '../../styles/index.css'
import type { ReactNode } from 'react'
import { MemoryRouter } from 'react-router'
import { expect, onTestFinished, vi } from 'vitest'
import { cleanup, render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { useStandIn as startStandIn } from '../../api/testing/stand-in.ts'

/** Signs in to a new stand-in of the service, whose time stands still until a test moves it. */
export async function signedIn(account: 'user' | 'platform' = 'user') {
  const requests: Request[] = []
  let now = Date.now()
  const service = startStandIn({ clock: () => now, onRequest: (request) => requests.push(request) })
  onTestFinished(async () => {
    await cleanup()
    vi.unstubAllGlobals()
    vi.restoreAllMocks()
    sessionStorage.clear()
    localStorage.clear()
  })
  await page.viewport(1440, 960)
  await service.signIn(account)
  return {
    ...service,
    pass: (ms: number) => (now += ms),
    writesTo: (ending: string) =>
      requests.filter(({ method, url }) => method !== 'GET' && url.endsWith(ending)),
  }
}

/** Shows a page anew, as a reload does. */
export async function open(element: ReactNode): Promise<void> {
  await cleanup()
  await render(<MemoryRouter>{element}</MemoryRouter>)
}

export const click = (name: string) =>
  page.getByRole('button', { name, exact: true }).first().click()

export const see = (text: string) => expect.element(page.getByText(text).first()).toBeVisible()

export async function acknowledge(text: string): Promise<void> {
  await see(text)
  await click('知道了')
}

export async function pick(files: File[]): Promise<void> {
  const input = document.querySelector<HTMLInputElement>('input[type=file]')!
  await expect.poll(() => input.disabled).toBe(false)
  const choice = new DataTransfer()
  for (const file of files) choice.items.add(file)
  input.files = choice.files
  input.dispatchEvent(new Event('change', { bubbles: true }))
}
