/** The way to a published article, and the proof on its page. What a list says is never a receipt. */
import { readBeijingTime, RECENT_TIME } from '../../../core/beijing-time.ts'
import { only } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { ofSubmission } from '../../../publishing/observer/page/lists/list-records.ts'
import { actionTarget, labelled } from '../../kit/page/controls.ts'
import { wordsOf } from '../../kit/page/page-basics.ts'
import { findPublicArticle } from '../../kit/page/public-article.ts'
import { publicToutiaoUrl } from '../toutiao-addresses.ts'
import type { AnswerTo, ArticleSpec, ListedPost, ListedStatus } from '../toutiao-commands.ts'
import { imageSnapshot, sameImages } from './toutiao-body.ts'
import { allShown } from './toutiao-controls.ts'

const TITLE_LINKS = '.article-card-bone > .title-wrap > a.title[href]'
const TIMES = '.article-card-bone > .title-wrap *'
const STATUS_TAGS = '.article-card-bone > .abstruct > .byte-tag'
const CONTAINERS = 'article,[class*="article-content"]'

const STATUSES = new Map<string, ListedStatus>([
  ['已发布', 'published'],
  ['审核中', 'reviewing'],
  ['审核未通过', 'rejected'],
  ['仅我可见', 'private'],
])

interface ListedCard {
  link: HTMLAnchorElement | undefined
  status: ListedStatus | undefined
  submittedAt: number | undefined
}

export function readListedStatus(post: ListedPost): AnswerTo<'result-status'> {
  const [card, another] = findCards(post)
  if (another) return { ready: false, reason: 'ambiguous' }
  return card?.link && card.status ? { ready: true, status: card.status } : { ready: false }
}

/** The way from the list to the published article. */
export function listedTarget(post: ListedPost): AnswerTo<'result-target'> {
  const [card, another] = findCards(post)
  if (another) return { ready: false, reason: 'ambiguous' }
  const isPublished = card?.status === 'published' && publicToutiaoUrl(card.link?.href ?? '')
  return isPublished && card.link
    ? actionTarget(card.link, 'open-result', 'result')
    : { ready: false }
}

export function checkPublicPage(spec: ArticleSpec, address: string): AnswerTo<'public'> {
  const url = publicToutiaoUrl(address) ?? ''
  const containers = allShown(document, CONTAINERS)
  if (url && containers.length === 0 && showsNotFound()) {
    return { matches: false, unavailable: true, url }
  }
  const headings = allShown(document, 'h1')
  const isInText = (heading: Element) => heading.closest(CONTAINERS) !== null
  const article = findPublicArticle({ headings, isInText, containers }, spec)
  // Another text beside the article: the page may only be quoting ours.
  const hasSeveralBodies = containers.some((one) =>
    containers.some((other) => !one.contains(other) && !other.contains(one)),
  )
  const body = hasSeveralBodies ? undefined : article.body
  const matches = url !== '' && article.found && !hasSeveralBodies
  return {
    matches,
    textMatch: body ? article.textMatch : '',
    integrityMatches:
      matches &&
      article.textMatch === 'exact' &&
      canonicalText(article.heading?.innerText) === canonicalText(spec.title) &&
      body !== undefined &&
      sameImages(imageSnapshot(body), spec),
    ambiguous: article.ambiguous || hasSeveralBodies,
    url,
    isOther: article.isOther,
  }
}

function findCards({ title, submittedAt: since, others = [] }: ListedPost): readonly ListedCard[] {
  const wanted = canonicalText(title)
  const cards = wanted ? allShown(document, '.article-list .article-card') : []
  const found = cards.flatMap((card) => {
    const links = labelled(allShown<HTMLAnchorElement>(card, TITLE_LINKS), wanted)
    const isOthers = links.some(({ href }) => others.includes(publicToutiaoUrl(href) ?? ''))
    if (links.length === 0 || isOthers) return []
    const statuses = allShown(card, STATUS_TAGS).flatMap((tag) => STATUSES.get(wordsOf(tag)) ?? [])
    const times = allShown(card, TIMES).flatMap((leaf) => readTime(wordsOf(leaf), since) ?? [])
    return { link: only(links), status: only(statuses), submittedAt: only(times) }
  })
  return ofSubmission(found, since)
}

/** The list leaves the year out. Ours has been published about when it was submitted. */
function readTime(text: string, since = Date.now()): number | undefined {
  return readBeijingTime(text, RECENT_TIME.test(text) ? Date.now() : since, 'a-day-ahead')
}

function showsNotFound(): boolean {
  return (
    canonicalText(document.title) === '404错误页' &&
    canonicalText(document.body.innerText).includes('抱歉，你访问的内容不存在')
  )
}
