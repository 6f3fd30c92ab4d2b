/** The way to a published article, and the proof on its page. What a list says is never a receipt. */
import { only } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { actionTarget, labelled } from '../../kit/page/controls.ts'
import { wordsOf } from '../../kit/page/page-basics.ts'
import { findPublicArticle } from '../../kit/page/public-article.ts'
import { publicToutiaoUrl } from '../toutiao-addresses.ts'
import type { AnswerTo, ArticleSpec, ListedStatus } from '../toutiao-commands.ts'
import { imageSnapshot, sameImages } from './toutiao-body.ts'
import { allShown, shownText } from './toutiao-controls.ts'

const SUCCESS_PANELS = '[role="dialog"],[class*="publish-success"],[class*="PublishSuccess"]'
const TITLE_LINKS = '.article-card-bone > .title-wrap > a.title[href]'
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
}

export function readListedStatus({ title }: { title: string }): AnswerTo<'result-status'> {
  const [card, another] = findCards(title)
  if (another) return { ready: false, reason: 'ambiguous' }
  return card?.link && card.status ? { ready: true, status: card.status } : { ready: false }
}

export function resultTarget(
  { title }: { title: string },
  page: 'editor' | 'list',
): AnswerTo<'result-target'> {
  if (!canonicalText(title)) return { ready: false }
  const links = new Set(successLinks(title))
  const [card, another] = page === 'list' ? findCards(title) : []
  if (another) return { ready: false, reason: 'ambiguous' }
  if (card) {
    if (!card.link || card.status !== 'published' || !isPostLink(card.link)) return { ready: false }
    links.add(card.link)
  }
  const link = only([...links])
  return link ? actionTarget(link, 'open-result', 'result') : { ready: false }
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
  }
}

function findCards(title: string): ListedCard[] {
  const wanted = canonicalText(title)
  if (!wanted) return []
  return allShown(document, '.article-list .article-card').flatMap((card) => {
    const links = labelled(allShown<HTMLAnchorElement>(card, TITLE_LINKS), wanted)
    const statuses = allShown(card, STATUS_TAGS).flatMap((tag) => STATUSES.get(wordsOf(tag)) ?? [])
    return links.length > 0 ? [{ link: only(links), status: only(statuses) }] : []
  })
}

function successLinks(title: string): HTMLAnchorElement[] {
  return allShown(document, SUCCESS_PANELS)
    .filter((panel) => {
      const text = canonicalText(shownText(panel))
      return /发布成功|已发布/u.test(text) && text.includes(canonicalText(title))
    })
    .flatMap((panel) => allShown<HTMLAnchorElement>(panel, 'a[href]'))
    .filter(isPostLink)
}

function isPostLink({ href }: HTMLAnchorElement): boolean {
  return publicToutiaoUrl(href) !== null
}

function showsNotFound(): boolean {
  return (
    canonicalText(document.title) === '404错误页' &&
    canonicalText(document.body.innerText).includes('抱歉，你访问的内容不存在')
  )
}
