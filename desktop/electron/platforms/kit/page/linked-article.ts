/** The link with which a platform announces a post, and the public page behind it. */
import { only, outermost } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { allVisible } from '../../../page/visibility.ts'
import type { CanonicalAddress } from '../article-address.ts'
import type { ContentSpec, PublicCheck, ResultCommands } from '../common-commands.ts'
import { clickTarget, labelled } from './controls.ts'
import { pinnedImages } from './images.ts'
import { SHOWN } from './page-basics.ts'
import { showsTitle, textMatch } from './text-match.ts'

const RESULT_LABELS = ['查看文章', '查看全文', '阅读原文', '查看发布结果']

export interface PublicLayout {
  canonical: CanonicalAddress
  heading: string
  body: string
  bodyText: (body: HTMLElement) => string
  /** Exactly its text, images and formats. */
  holdsArticle: (body: HTMLElement, spec: ContentSpec) => boolean
}

export function successLinks(canonical: CanonicalAddress): HTMLAnchorElement[] {
  const links = allVisible<HTMLAnchorElement>(document, 'a[href]', SHOWN)
  return labelled(links, ...RESULT_LABELS).filter(({ href, hash }) => !hash && canonical(href))
}

/** The post opens in this window, where the run can read it. */
export function offerResultLink(
  link: HTMLAnchorElement | undefined,
): ResultCommands['result-target']['answer'] {
  if (!link) return { ready: false }
  link.target = '_self'
  return clickTarget(link, 'open-result') ?? { ready: false }
}

export function comparePublicPage(
  layout: PublicLayout,
  spec: ContentSpec,
  address: string,
): PublicCheck {
  const url = layout.canonical(address.replace(/[?#].*/u, ''))
  if (!url) return { matches: false }
  const heading = only(allVisible(document, layout.heading, SHOWN))
  const verdictOf = (body: HTMLElement) => textMatch(layout.bodyText(body), spec.text)
  // A second copy of the article is no proof.
  const body = only(outermost(allVisible(document, layout.body, SHOWN).filter(verdictOf)))
  if (!body) return { matches: false, textMatch: '', integrityMatches: false, url }
  return {
    matches: showsTitle(heading, spec.title),
    textMatch: verdictOf(body),
    integrityMatches:
      canonicalText(heading?.innerText) === canonicalText(spec.title) &&
      pinnedImages(spec) &&
      layout.holdsArticle(body, spec),
    url,
  }
}
