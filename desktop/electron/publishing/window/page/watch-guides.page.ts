import { isLate, shows } from './host-marks.ts'
import type { PageFunction } from './page-functions.ts'

/** Answers whether the document now has its observer of guides. */
export default function watchGuides(
  { platformKey, href, deadline }: { platformKey: string; href: string; deadline: number },
  observe: (dismiss: PageFunction, platformKey: string) => void,
  dismiss: PageFunction,
): boolean {
  if (isLate(deadline) || !shows(href)) return false
  observe(dismiss, platformKey)
  return true
}
