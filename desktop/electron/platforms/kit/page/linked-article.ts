/** The link with which a platform announces a post, and the public page behind it. */
import { only, outermost } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { allVisible } from '../../../page/visibility.ts'
import type { CanonicalAddress } from '../article-address.ts'
import type { PageClickTarget } from '../../../publishing/window/command-contract.ts'
import type { ContentSpec, PublicCheck, Refusal } from '../common-commands.ts'
import { pageBeforeClick } from './click-answer.ts'
import { clickTarget } from './controls.ts'
import { pinnedImages } from './images.ts'
import { SHOWN } from './page-basics.ts'
import { showsOther, showsTitle, textMatch } from './text-match.ts'
import { toldLinks } from './told-link.ts'

export interface PublicLayout {
  canonical: CanonicalAddress
  heading: string
  body: string
  bodyText: (body: HTMLElement) => string
  /** Exactly its text, images and formats. */
  holdsArticle: (body: HTMLElement, spec: ContentSpec) => boolean
}

/**
 * The link to the post with which the platform answers the publish click. Of two posts neither is. A page
 * that was loaded after the click answers it only where `before` is a page that had said nothing.
 */
export function answeringLink(
  canonical: CanonicalAddress,
  before = pageBeforeClick(),
): HTMLAnchorElement | undefined {
  return before && soleAddress(toldLinks(canonical, before), canonical)
}

/** The first of the links that all lead to one post. */
export function soleAddress(
  links: readonly HTMLAnchorElement[],
  canonical: CanonicalAddress,
): HTMLAnchorElement | undefined {
  return new Set(links.map(({ href }) => canonical(href))).size === 1 ? links[0] : undefined
}

/** The commands that tell a post's address and lead to it. It opens in this window, where the run can read it. */
export function resultCommands(
  canonical: CanonicalAddress,
  findLink: () => HTMLAnchorElement | undefined = () => answeringLink(canonical),
) {
  return {
    'result-link': () => ({ url: canonical(findLink()?.href ?? '') }),
    'result-target'(): PageClickTarget | Refusal {
      const link = findLink()
      if (!link) return { ready: false }
      link.target = '_self'
      return clickTarget(link, 'open-result', 'result') ?? { ready: false }
    },
  }
}

export function comparePublicPage(
  layout: PublicLayout,
  spec: ContentSpec,
  address: string,
): PublicCheck {
  const url = layout.canonical(address.replace(/[?#].*/u, ''))
  if (!url) return { matches: false }
  const heading = only(allVisible(document, layout.heading, SHOWN))
  const bodies = allVisible(document, layout.body, SHOWN)
  const verdictOf = (body: HTMLElement) => textMatch(layout.bodyText(body), spec.text)
  // A second copy of the article is no proof.
  const body = only(outermost(bodies.filter(verdictOf)))
  if (!body) {
    const isOther = showsOther(heading, bodies.map(layout.bodyText), spec)
    return { matches: false, textMatch: '', integrityMatches: false, url, isOther }
  }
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
