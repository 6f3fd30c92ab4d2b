import { onTestFinished, vi } from 'vitest'
import { all } from '../../../page/elements.ts'

export const marker = (index: number) => `VYR配图${'a'.repeat(32)}_${index}`

/** Shows markup. An image with `data-loaded` pretends to have come from that address. */
export function showMarkup(markup: string): void {
  const listening = vi.spyOn(document, 'addEventListener')
  onTestFinished(() => {
    // A guard left over would block the next test's clicks, and so hide a guard that fails to.
    for (const call of listening.mock.calls) document.removeEventListener(...call)
    listening.mockRestore()
    for (const owner of [document, globalThis]) {
      for (const name of Object.keys(owner))
        if (name.startsWith('__vyr')) Reflect.deleteProperty(owner, name)
    }
  })
  document.body.innerHTML = markup
  for (const image of all<HTMLImageElement>(document, 'img[data-loaded]')) {
    Object.defineProperties(image, {
      currentSrc: { value: image.dataset.loaded },
      complete: { value: true },
      naturalWidth: { value: 10 },
    })
  }
}

export function element(selector: string): HTMLElement {
  const found = document.querySelector<HTMLElement>(selector)
  if (!found) throw new Error(`the page has no ${selector}`)
  return found
}

/** Counts the clicks that reach an element. */
export function clicksOn(selector: string): { count: number } {
  const clicks = { count: 0 }
  element(selector).addEventListener('click', () => (clicks.count += 1))
  return clicks
}

/** As when somebody picks one file in the system's chooser. */
export function chooseFile(input: HTMLElement): void {
  const files = new DataTransfer()
  files.items.add(new File([''], 'a.png'))
  Object.assign(input, { files: files.files }).dispatchEvent(new Event('change', { bubbles: true }))
}
