/** Where a submitted article can be found, and whether its public page shows it. */
import { DATED_TIME, readBeijingTime } from '../../../core/beijing-time.ts'
import { EDITABLE } from '../../../page/editing.ts'
import { only } from '../../../page/elements.ts'
import { canonicalText, shownText } from '../../../page/page-text.ts'
import { allVisible } from '../../../page/visibility.ts'
import {
  COMMON_STATUS_WORDS,
  FULLY_VISIBLE,
  ownElements,
} from '../../../publishing/observer/page/lists/list-records.ts'
import type { ContentSpec, PublicCheck, SubmittedPost } from '../../kit/common-commands.ts'
import { labelled } from '../../kit/page/controls.ts'
import { comparePublicPage, offerResultLink, successLinks } from '../../kit/page/linked-article.ts'
import { SHOWN } from '../../kit/page/page-basics.ts'
import { creatorPath, LIST_PATH, publicSohuUrl } from '../sohu-addresses.ts'
import { bodyText, holdsArticle } from './sohu-content.ts'

const CARD = '.article-content'
/** Cards tell minutes only, and by the platform's clock. */
const CLOCK_TOLERANCE_MS = 120_000
/** A published card shows its readers' count in place of a status, or nothing. */
const PUBLISHED = new Set(['阅读', ...COMMON_STATUS_WORDS['published-record']])
const UNSETTLED = new Set([
  ...COMMON_STATUS_WORDS['pending-review'],
  ...COMMON_STATUS_WORDS['review-rejected'],
])

const PUBLIC_LAYOUT = {
  canonical: publicSohuUrl,
  heading: '.text-title h1,h1.article-title,h1[itemprop=headline]',
  body: '#mp-editor,article.article,[itemprop=articleBody]',
  bodyText,
  holdsArticle,
}

export function resultLink(post: SubmittedPost, address: string): { url: string | null } {
  return { url: publicSohuUrl(findResultLink(post, address)?.href) }
}

export function resultTarget(post: SubmittedPost, address: string) {
  return offerResultLink(findResultLink(post, address))
}

export function checkPublicPage(spec: ContentSpec, address: string): PublicCheck {
  return comparePublicPage(PUBLIC_LAYOUT, spec, address)
}

function findResultLink(post: SubmittedPost, address: string): HTMLAnchorElement | undefined {
  const links = successLinks(publicSohuUrl)
  if (links.length > 0) return only(links)
  const showsEditor = allVisible(document, `${EDITABLE},textarea`, SHOWN).length > 0
  if (creatorPath(address) !== LIST_PATH || showsEditor || !canonicalText(post.title))
    return undefined
  const cards = allVisible(document, CARD, FULLY_VISIBLE).flatMap(
    (card) => readCard(card, post) ?? [],
  )
  const card = only(cards)
  return card === 'doubtful' ? undefined : card
}

/** The link of a card that shows the post published. One that may be the post, but doesn't, is doubtful. */
function readCard(
  card: HTMLElement,
  { title, submittedAt }: SubmittedPost,
): HTMLAnchorElement | 'doubtful' | undefined {
  const own = ownElements(card, CARD, FULLY_VISIBLE)
  const links = own('.article-content-info h3.title > a[href]') as HTMLAnchorElement[]
  const [link] = labelled(links, canonicalText(title))
  if (!link) return undefined
  const statuses = own('.status > .status-view-icon').map((status) => shownText(status))
  const date = shownText(only(own('h3.title > .date-common')))
  const now = Date.now()
  const listedAt = DATED_TIME.test(date) ? readBeijingTime(date, now) : undefined
  if (links.length > 1 || statuses.length > 1 || listedAt === undefined) return 'doubtful'
  const isOfAnotherTime =
    submittedAt !== undefined &&
    (listedAt < submittedAt - CLOCK_TOLERANCE_MS || listedAt > now + CLOCK_TOLERANCE_MS)
  if (isOfAnotherTime) return undefined
  if (statuses.some((status) => UNSETTLED.has(status))) return 'doubtful'
  const isPublished = statuses.every((status) => PUBLISHED.has(status))
  return isPublished && !link.hash && publicSohuUrl(link.href) ? link : undefined
}
