/**
 * Reads the laid-out cards and changes nothing. It answers only when it has accounted for every text
 * and picture on them; otherwise it tells why not, and never a part.
 */
import { all, only } from '../../../../../page/elements.ts'
import { canonicalText } from '../../../../../page/page-text.ts'
import { wordsOf } from '../../../../kit/page/page-basics.ts'
import { shown } from '../../../shared/page/shown.ts'
import { must, reasonOf } from '../../../shared/refused.ts'
import { CREATOR_ORIGIN } from '../../../xiaohongshu-addresses.ts'
import { XHS_LAYOUT_LIMITS, type XiaohongshuLayoutReadback } from '../../layout-contract.ts'
import { childrenMatching, unique, uniqueChild } from '../layout-elements.ts'
import { LAYOUT_ROOT } from '../pinned-source.ts'
import { readBodyCard } from './body-card.ts'
import { readCoverCard } from './cover-card.ts'
import { MAX_ELEMENTS, mustHaveNoStrayText, plainText } from './painted-content.ts'

const COVER = '.cover-outer-container'
const BODY = '.card-outer-container'
/**
 * The first digit can't be zero, so 共2张 passes while 共0张 and 共02张 don't.
 */
const TOTAL = /^共([1-9]\d*)张$/u

export default function readXiaohongshuLayoutDom(): XiaohongshuLayoutReadback {
  try {
    const { wrapper, list } = findScope()
    const totalCards = readTotal(wrapper)
    const [first, ...others] = findCards(wrapper, list, totalCards)
    // One object goes through the cover and every body, so its counts add up over the whole read
    // instead of starting anew with each card.
    const totals = { visits: 0, items: 0, text: 0, images: 0 }
    const cover = readCoverCard(first, pageNumberOf(first, 0, totalCards), totals)
    const bodies = others.map((card, before) => {
      // The cover was taken off the front, so the first body has `before` 0 but index 1, and its
      // page number must read 2.
      const index = before + 1
      const items = readBodyCard(card, pageNumberOf(card, index, totalCards), totals)
      return { index, kind: 'body', items } as const
    })
    return { ready: true, version: 1, complete: true, totalCards, cards: [cover, ...bodies] }
  } catch (error) {
    return { ready: false, reason: reasonOf(error, 'dom-read-failed') }
  }
}

function findScope(): { wrapper: Element; list: Element } {
  must(new URL(document.URL).origin === CREATOR_ORIGIN, 'unsupported-origin')
  // A font that arrives later breaks the lines, and the cards, anew.
  must(document.fonts.status !== 'loading', 'layout-missing')
  // Two names are enough to tell none, one and several apart. None is reported as missing before a
  // second one is reported as ambiguous.
  const [root, secondRoot] = all(document, LAYOUT_ROOT)
  must(root, 'layout-missing')
  const wrapper = unique(root, '.editor-wrapper')
  must(!secondRoot && wrapper, 'layout-ambiguous')
  const container = uniqueChild(wrapper, '.editor-container')
  const frame = uniqueChild(container, '.editor-cards-container')
  const list = uniqueChild(frame, '.editor-cards-wrapper')
  must(container && frame && list, 'layout-structure')
  // Only the paginations may stand beside the container and the frame, and nothing at all beside
  // the list. Content elsewhere in the wrapper would escape the card readers, so it stops the read
  // here.
  const holdsNothingElse =
    childrenMatching(wrapper, ':not(.slider-pagination)').every((child) => child === container) &&
    childrenMatching(container, ':not(.pagination)').every((child) => child === frame) &&
    frame.childElementCount === 1
  must(holdsNothingElse, 'layout-structure')
  must(
    [root, wrapper, container, frame, list].every((part) => shown(part)),
    'layout-hidden',
  )
  // Checked before any card is read, so an oversized page is refused without walking through it.
  must(wrapper.querySelectorAll('*').length <= MAX_ELEMENTS, 'layout-limit')
  return { wrapper, list }
}

/** The page's own count. Counting the cards that we find could never show that one is missing. */
function readTotal(wrapper: Element): number {
  const footer = theShownOne(childrenMatching(wrapper, '.slider-pagination'))
  // This only picks candidates. The chosen element is read again below through `plainText`, which
  // refuses nested elements and generated content.
  const isTotal = (found: Element) => TOTAL.test(wordsOf(found))
  const display = theShownOne(childrenMatching(footer, '.desc').filter(isTotal))
  // If the strict reading doesn't match, the result is NaN, which fails both comparisons below and
  // is refused as 'layout-limit'.
  const total = Number(TOTAL.exec(canonicalText(plainText(display)))?.[1])
  must(total >= 2 && total <= XHS_LAYOUT_LIMITS.cards, 'layout-limit')
  return total
}

/**
 * No candidate gives 'total-missing'; several, or a single one that isn't shown, give
 * 'total-ambiguous'.
 */
function theShownOne(candidates: Element[]): Element {
  must(candidates.length > 0, 'total-missing')
  const found = only(candidates)
  must(found && shown(found), 'total-ambiguous')
  return found
}

function findCards(wrapper: Element, list: Element, total: number): [Element, ...Element[]] {
  mustHaveNoStrayText(list)
  const [cover, ...bodies] = list.children
  // With a total of 2 the list must have exactly two children: the cover and one body.
  must(cover && bodies.length + 1 === total, 'total-mismatch')
  // The same count over the whole wrapper finds cards that are nested in another card or lie
  // outside the list.
  must(all(wrapper, `${COVER}, ${BODY}`).length === total, 'layout-structure')
  must(all(wrapper, '.ProseMirror').length === bodies.length, 'body-ambiguous')
  // A card that carries both classes is neither cover nor body, hence the `:not` here and in the
  // check of the bodies.
  must(cover.matches(`${COVER}:not(${BODY})`), 'card-order')
  must(
    bodies.every((card) => card.matches(`${BODY}:not(${COVER})`)),
    'card-order',
  )
  return [cover, ...bodies]
}

/**
 * Ties a card's place in the list to the number printed on it: index 1 of 2 must read 2/2. Cards
 * that are swapped or repeated fail here even when their count is right.
 */
function pageNumberOf(card: Element, index: number, total: number): Element {
  must(shown(card), 'card-hidden')
  const number = uniqueChild(card, '.card-page')
  must(number && shown(number), 'card-order')
  must(canonicalText(plainText(number)) === `${index + 1}/${total}`, 'card-order')
  return number
}
