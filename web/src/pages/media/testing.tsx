import '../../styles/index.css'
import type { ReactNode } from 'react'
import { MemoryRouter } from 'react-router'
import { expect } from 'vitest'
import { cleanup, render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { button } from '../../features/testing/page-steps.tsx'
import { stillStandIn } from '../../features/testing/recorded-stand-in.ts'

/** Signs in to a new stand-in of the service, whose time stands still until a test moves it. */
export async function signedIn(account: 'user' | 'platform' = 'user') {
  const service = stillStandIn()
  await page.viewport(1440, 960)
  await service.signIn(account)
  return service
}

/** Shows a page anew, as a reload does. */
export async function open(element: ReactNode): Promise<void> {
  await cleanup()
  await render(<MemoryRouter>{element}</MemoryRouter>)
}

export const click = (name: string) => button(name).click()

export async function pick(files: File[]): Promise<void> {
  const input = document.querySelector<HTMLInputElement>('input[type=file]')!
  await expect.poll(() => input.disabled).toBe(false)
  const choice = new DataTransfer()
  for (const file of files) choice.items.add(file)
  input.files = choice.files
  input.dispatchEvent(new Event('change', { bubbles: true }))
}
