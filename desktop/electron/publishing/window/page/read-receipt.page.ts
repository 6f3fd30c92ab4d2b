import { hostMarks, isLate, shows } from './host-marks.ts'
import { dismissGuide, type PageFunction } from './page-functions.ts'

const MAX_GUIDES = 8

interface ReceiptRead {
  input: unknown
  href: string
  deadline: number
  platformKey?: string
}

/** Asks the `public` command, also while a person has the page: then it doesn't even close a guide. */
export default function readReceipt(
  { input, href, deadline, platformKey }: ReceiptRead,
  pageFunction: PageFunction,
  dismiss?: PageFunction,
): unknown {
  if (isLate(deadline) || !shows(href)) return null
  if (dismiss && hostMarks().__vyrPublishingManualMode !== true) {
    for (let closed = 0; closed < MAX_GUIDES; closed += 1) {
      if (!dismissGuide(dismiss, platformKey)) break
    }
  }
  if (isLate(deadline) || location.href !== href) return null
  try {
    return pageFunction('public', input)
  } catch {
    return null
  }
}
