import { all } from '../../../page/elements.ts'
import { isPublicLink } from '../../answers/public-link.ts'
import type { Citation } from '../../page-contract.ts'
import { isShown } from '../chat-page.ts'
import type { SourceCard } from '../dialect.ts'
import { REASONING, SUGGESTED_QUESTIONS, type Conversation } from './conversation.ts'

const PROCESS = `${REASONING},.ds-think-content,.search-process,.search-status,[data-testid="search_step"]`
/** A footnote mark such as [3], which names nothing. */
const EMPTY_TITLE = /^[\s\d\-−–—[\]()【】（）,，、]*$/u
const MAX_PAYLOAD_CHARS = 16_384

/** The public links and source cards below a root, with repeats. None is ever followed. */
export function linksIn(
  { dialect, latest }: Conversation,
  root: Element,
  { answerOnly = false } = {},
): Citation[] {
  const excluded = [SUGGESTED_QUESTIONS, ...(answerOnly ? [PROCESS, dialect.besideCitations] : [])]
    .filter(Boolean)
    .join()
  const anchors = all<HTMLAnchorElement>(root, 'a[href]').map((link) => ({
    element: link,
    url: link.href,
    title:
      dialect.linkTitle?.(link) ||
      link.getAttribute('title') ||
      link.getAttribute('aria-label') ||
      link.textContent,
  }))
  const cards = (latest && dialect.cards?.(root, latest)) ?? []
  return [...anchors, ...cards]
    .filter(({ element }) => !element.closest(excluded) && isShown(element))
    .flatMap(publicLink)
}

/** The JSON object in an attribute of a card; empty when it holds anything else. */
export function cardPayload(card: Element, attribute: string): Record<string, unknown> {
  const text = card.getAttribute(attribute) ?? ''
  try {
    return text.length > MAX_PAYLOAD_CHARS ? {} : { ...(JSON.parse(text) as object) }
  } catch {
    return {}
  }
}

function publicLink({ url, title }: SourceCard): Citation[] {
  if (!isPublicLink(url)) return []
  const { hostname, href } = new URL(url)
  const words = typeof title === 'string' ? title.trim().slice(0, 500) : ''
  return [{ title: EMPTY_TITLE.test(words) ? hostname : words, url: href }]
}
