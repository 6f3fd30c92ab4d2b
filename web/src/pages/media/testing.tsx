import '../../styles/index.css'
import { expect } from 'vitest'
import * as pages from '../../features/testing/open-page.tsx'
import { button } from '../../features/testing/page-steps.tsx'

/** Signs in to a new stand-in of the service, whose time stands still until a test moves it. */
export const signedIn = (account: 'user' | 'platform' = 'user') =>
  pages.signedIn(account, { speed: 0 })

export const click = (name: string) => button(name).click()

export async function pick(files: File[]): Promise<void> {
  const input = document.querySelector<HTMLInputElement>('input[type=file]')!
  await expect.poll(() => input.disabled).toBe(false)
  const choice = new DataTransfer()
  for (const file of files) choice.items.add(file)
  input.files = choice.files
  input.dispatchEvent(new Event('change', { bubbles: true }))
}
