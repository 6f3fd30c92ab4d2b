/*
 * Finds the parts of the screen that must be masked, and returns their boxes in whole pixels of
 * the top viewport. Each match in a readable document is first judged by size and kind. Boxes that
 * lie wholly off the screen are then dropped.
 */
import { all } from '../../../page/elements.ts'
import type { Box } from '../../../page/hit-test.ts'
import { attributeText } from '../../../page/page-text.ts'
import { readableDocuments, topBoxOf } from '../marked-nodes.ts'
import { measures, viewportSize } from './view.ts'

export const PASSWORD_FIELD = 'input[type="password"]'

const SENSITIVE = `${PASSWORD_FIELD}, [id*="captcha" i], [class*="captcha" i], [id*="geetest" i],
  [class*="geetest" i], [id*="qrcode" i], [class*="qrcode" i], canvas`
const CHALLENGE_WORDS = /captcha|geetest|qrcode|qr-code|verify-img|sec-verify/iu
const LARGEST_EDGE = 560
const LARGEST_SHARE = 0.35

/** Password fields, challenges and QR codes on the screen, also in frames too small to be listed. */
export function sensitiveRegions(): Box[] {
  const viewport = viewportSize()
  return readableDocuments()
    .flatMap((root) => all(root, SENSITIVE))
    .filter((element) => needsMask(element))
    .map((element) => topBoxOf(element))
    .filter(({ x, width }) => x + width > 0 && x < viewport.width)
    .filter(({ y, height }) => y + height > 0 && y < viewport.height)
    .map(({ x, y, width, height }) => ({
      x: Math.round(Math.max(0, x)),
      y: Math.round(Math.max(0, y)),
      width: Math.round(Math.min(viewport.width, width)),
      height: Math.round(Math.min(viewport.height, height)),
    }))
}

function needsMask(element: HTMLElement): boolean {
  const { width, height } = topBoxOf(element)
  if (Math.min(width, height) <= 4) return false
  // Comes before the upper limits, so that even a very wide password field is masked.
  if (element.matches(PASSWORD_FIELD)) return true
  // A challenge's backdrop bears its name too, and would black out everything.
  const viewport = viewportSize()
  if (Math.max(width, height) > LARGEST_EDGE) return false
  // Catches what passes the edge limit: in a viewport of 1000 by 800 the most is 280000, and 560
  // by 520 exceeds it.
  if (width * height > LARGEST_SHARE * viewport.width * viewport.height) return false
  // The others matched by name. A canvas matches by its tag alone, so it needs a telling name, its
  // own or its parent's, or a fitting size.
  if (element.localName !== 'canvas') return true
  const isNamed = [element, element.parentElement].some(
    (named) => named && CHALLENGE_WORDS.test(attributeText(named, ['id', 'class'])),
  )
  return isNamed || measures(element, [24, 420], [24, 420])
}
