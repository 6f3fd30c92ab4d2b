import { expect } from 'vitest'
import type { Locator } from 'vitest/browser'

/**
 * Clicks twice at one place, the second time once the page has answered the first. By the clicks' own time
 * that is a double click, however long a busy machine takes for the answer.
 */
export async function doubleClick(
  target: Locator,
  answered: () => Promise<unknown>,
): Promise<void> {
  await expect.element(target).toBeEnabled()
  const element = target.element()
  element.scrollIntoView({ block: 'nearest' })
  const { x, y, width, height } = element.getBoundingClientRect()
  const click = (detail: number) => {
    const event = new MouseEvent('click', { detail, bubbles: true, cancelable: true })
    Object.defineProperty(event, 'timeStamp', { value: detail * 200 })
    document.elementFromPoint(x + width / 2, y + height / 2)!.dispatchEvent(event)
  }
  click(1)
  await answered()
  click(2)
}
