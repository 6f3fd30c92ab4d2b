import { only, outermost } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { allVisible } from '../../../page/visibility.ts'
import type { ContentSpec, PublicCheck } from '../../kit/common-commands.ts'
import { clickTarget, labelled } from '../../kit/page/controls.ts'
import { pinnedImages } from '../../kit/page/images.ts'
import { showsTitle, textMatch } from '../../kit/page/text-match.ts'
import { publicNeteaseUrl } from '../netease-addresses.ts'
import type { NeteaseCommands } from '../netease-commands.ts'
import { bodyText, holdsArticle } from './netease-content.ts'
import { SHOWN } from './netease-fields.ts'

const HEADING = 'h1:is(.post_title,.article-title,[itemprop=headline])'
const BODY = '.post_body,.article-body,[itemprop=articleBody]'
const RESULT_LABELS = ['查看文章', '查看全文', '阅读原文', '查看发布结果']

export function resultLink(): { url: string | null } {
  return { url: publicNeteaseUrl(findResultLink()?.href ?? '') }
}

export function resultTarget(): NeteaseCommands['result-target']['answer'] {
  const link = findResultLink()
  if (!link) return { ready: false }
  link.target = '_self'
  return clickTarget(link, 'open-result') ?? { ready: false }
}

export function checkPublicPage(spec: ContentSpec, address: string): PublicCheck {
  const url = publicNeteaseUrl(address.replace(/[?#].*/u, ''))
  if (!url) return { matches: false }
  const heading = only(allVisible(document, HEADING, SHOWN))
  const verdictOf = (body: HTMLElement) => textMatch(bodyText(body), spec.text)
  // A second copy of the article is no proof.
  const body = only(outermost(allVisible(document, BODY, SHOWN).filter(verdictOf)))
  if (!body) return { matches: false, textMatch: '', integrityMatches: false, url }
  return {
    matches: showsTitle(heading, spec.title),
    textMatch: verdictOf(body),
    integrityMatches:
      canonicalText(heading?.innerText) === canonicalText(spec.title) &&
      pinnedImages(spec) &&
      holdsArticle(body, spec),
    url,
  }
}

function findResultLink(): HTMLAnchorElement | undefined {
  const links = labelled(
    allVisible<HTMLAnchorElement>(document, 'a[href]', SHOWN),
    ...RESULT_LABELS,
  )
  return only(links.filter(({ href, hash }) => !hash && publicNeteaseUrl(href)))
}
