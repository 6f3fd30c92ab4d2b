import { readBeijingTime } from '../../../../core/beijing-time.ts'
import { only } from '../../../../page/elements.ts'
import { scrollToCentre, uncoveredBox } from '../../../../page/hit-test.ts'
import { shownText } from '../../../../page/page-text.ts'
import { allVisible } from '../../../../page/visibility.ts'
import type { RuntimeState, RuntimeStateResult } from '../../observer-contract.ts'
import { showsEditor, type ObservedPage } from '../observed-page.ts'
import type { ListAnswer } from '../platform-reader.ts'
import {
  FULLY_VISIBLE,
  matchingRow,
  ofSubmission,
  ownElements,
  SHOWN,
  withText,
} from './list-records.ts'

/** A list in which drafts stand beside submitted works, each on a card with its fields in fixed places. */
export interface CardList {
  path: string
  card: string
  title: string
  time: string
  status: string
  judge(card: { label: string; title: HTMLElement; own: (selector: string) => HTMLElement[] }): {
    state: RuntimeState
    url?: string
  }
}

/** A click on the title opens the work. */
type ListedCard = ListAnswer & { title?: HTMLElement }

export function observeCards(page: ObservedPage, list: CardList): RuntimeStateResult | undefined {
  if (page.path !== list.path || !document.querySelector(list.card)) return undefined
  const answers = readCards(page, list).map(({ answer }) => answer)
  const submitted = ofSubmission(answers, page.since).filter(
    ({ state }) => state !== 'not-published' && state !== 'normal',
  )
  return only(submitted) ?? { state: 'normal' }
}

export function recheckCards(page: ObservedPage, list: CardList): ListAnswer | undefined {
  if (page.path !== list.path) return undefined
  const cards = readCards(page, list).map(({ answer, title }) => ({
    ...asListAnswer(answer),
    title,
  }))
  const { title, ...answer } = chooseCard(page, cards)
  // A list may drop what can't be seen, so the work is kept in view, also while it is under review.
  const submitted = answer.state === 'not-published' ? undefined : title
  const goal = page.scrolls && (submitted ?? lastNewerCard(page, list))
  if (goal) scrollToCentre(goal)
  const target = answer.state === 'published-record' && title && uncoveredBox(title)
  return { ...answer, ...(target && { target }) }
}

/** A list may grow only as one scrolls. The newest works stand first, so ours may follow a newer one. */
function lastNewerCard(page: ObservedPage, list: CardList): HTMLElement | undefined {
  const card = allVisible(document, list.card, FULLY_VISIBLE).at(-1)
  const time = card && readTime(page, list, ownElements(card, list.card, FULLY_VISIBLE))
  return time !== undefined && time >= page.since ? card : undefined
}

/** A draft of the same title never outranks the one submitted work. */
export function chooseCard({ since }: ObservedPage, cards: readonly ListedCard[]): ListedCard {
  const candidates = ofSubmission(cards, since)
  const submitted = candidates.filter(({ state }) => state !== 'not-published')
  if (submitted.length > 1) return { state: 'ambiguous' }
  return only(submitted) ?? only(candidates) ?? { state: 'not-found' }
}

/** Where the observer establishes nothing, a recheck has not found the article. */
export function asListAnswer(answer: RuntimeStateResult): ListAnswer {
  return answer.state === 'normal' ? { ...answer, state: 'not-found' } : answer
}

/** Whether the page can be searched for the article at all. */
export function canReadCards(page: ObservedPage): boolean {
  return page.title !== '' && Number.isFinite(page.now) && !showsEditor(SHOWN)
}

function readCards(page: ObservedPage, list: CardList) {
  if (!canReadCards(page)) return []
  return allVisible(document, list.card, FULLY_VISIBLE).flatMap((card) => {
    const own = ownElements(card, list.card, FULLY_VISIBLE)
    const [title] = withText(own(list.title), page.title)
    return title ? [{ title, answer: readCard(page, list, title, own) }] : []
  })
}

function readCard(
  page: ObservedPage,
  list: CardList,
  title: HTMLElement,
  own: (selector: string) => HTMLElement[],
): RuntimeStateResult {
  const statuses = own(list.status)
  const submittedAt = readTime(page, list, own)
  if (own(list.title).length > 1 || statuses.length > 1 || submittedAt === undefined) {
    return { state: 'ambiguous' }
  }
  const { state, url } = list.judge({ label: shownText(statuses[0]), title, own })
  if (state === 'ambiguous') return { state }
  return { ...matchingRow(state, submittedAt), ...(url && { url }) }
}

function readTime({ now }: ObservedPage, list: CardList, own: (selector: string) => HTMLElement[]) {
  return readBeijingTime(shownText(only(own(list.time))), now, 'after-today')
}
