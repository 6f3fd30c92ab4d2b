import { innermost } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { isButForNumbers } from '../../../publishing/content/publishing-text.ts'
import type { PublicCheck, TextMatch } from '../../kit/common-commands.ts'
import { isAnswer } from '../../kit/page/click-answer.ts'
import { answeringLink, soleAddress } from '../../kit/page/linked-article.ts'
import { holdsExcerpts, readable } from '../../kit/page/text-match.ts'
import { publicDouyinUrl } from '../douyin-addresses.ts'
import type { OfKind, PublicWork, TargetAnswer } from '../douyin-commands.ts'
import { actionTarget, classWith, find } from './douyin-search.ts'

const HEADINGS = 'h1,[data-e2e*="title"],[data-e2e*="video-desc"],[class*="title"]'
const CONTAINERS = [
  'article,main,section,div,[data-e2e*="detail"],[data-e2e*="video-desc"]',
  classWith('note-detail', 'detail-info', 'video-info'),
].join(',')

/** From these lengths on, a text that stands among other words is still the work's. */
const MIN_EMBEDDED_LENGTH = { image: 40, video: 2 }
const MIN_SIMILAR_LENGTH = 80

export function resultLink(input: OfKind): { url: string } {
  return { url: publicDouyinUrl(workLink(input)?.href ?? '') ?? '' }
}

export function resultTarget(input: OfKind): TargetAnswer {
  const link = workLink(input)
  return link ? actionTarget(link, 'open-result', 'result') : { ready: false }
}

export function checkPublicPage(work: PublicWork, address: string): PublicCheck {
  const url = publicDouyinUrl(address, work.mediaKind)
  const title = readable(work.title)
  if (!url || !title || !readable(work.text)) return { matches: false }
  const gradeOf = (element: HTMLElement) => grade(element.innerText, work)
  const containers = innermost(find(CONTAINERS, { within: document.body }).filter(gradeOf))
  const [first] = containers
  const hasTitle = [...find(HEADINGS), ...containers].some(({ innerText }) =>
    readable(innerText).includes(title),
  )
  return { matches: hasTitle && first !== undefined, textMatch: first ? gradeOf(first) : '', url }
}

/** Once the form has gone, the only new work is ours, whatever the page says of it. */
function workLink({ mediaKind }: OfKind): HTMLAnchorElement | undefined {
  const canonical = (address: string) => publicDouyinUrl(address, mediaKind)
  const links = find<HTMLAnchorElement>('a[href]').filter(
    (link) => canonical(link.href) && isAnswer(link),
  )
  return answeringLink(canonical) ?? soleAddress(links, canonical)
}

/** Douyin shows the description between the title and the topics, in one element. */
function grade(pageText: string, { text, mediaKind = 'image' }: PublicWork): TextMatch {
  if (canonicalText(pageText) === canonicalText(text)) return 'exact'
  const [shown, expected] = [readable(pageText), readable(text)]
  const isEmbedded = expected.length >= MIN_EMBEDDED_LENGTH[mediaKind] && shown.includes(expected)
  if (isEmbedded || isButForNumbers(shown, text, readable)) return 'formatted'
  if (expected.length < MIN_SIMILAR_LENGTH || shown.length < expected.length * 0.8) return ''
  const width = Math.min(24, Math.floor(expected.length / 10))
  return holdsExcerpts(shown, expected, width) ? 'similar' : ''
}
