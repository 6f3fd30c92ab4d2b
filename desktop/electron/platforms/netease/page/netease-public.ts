import { only } from '../../../page/elements.ts'
import type { ContentSpec, PublicCheck } from '../../kit/common-commands.ts'
import { comparePublicPage, offerResultLink, successLinks } from '../../kit/page/linked-article.ts'
import { publicNeteaseUrl } from '../netease-addresses.ts'
import type { NeteaseCommands } from '../netease-commands.ts'
import { bodyText, holdsArticle } from './netease-content.ts'

const PUBLIC_LAYOUT = {
  canonical: publicNeteaseUrl,
  heading: 'h1:is(.post_title,.article-title,[itemprop=headline])',
  body: '.post_body,.article-body,[itemprop=articleBody]',
  bodyText,
  holdsArticle,
}

export function resultLink(): { url: string | null } {
  return { url: publicNeteaseUrl(only(successLinks(publicNeteaseUrl))?.href ?? '') }
}

export function resultTarget(): NeteaseCommands['result-target']['answer'] {
  return offerResultLink(only(successLinks(publicNeteaseUrl)))
}

export function checkPublicPage(spec: ContentSpec, address: string): PublicCheck {
  return comparePublicPage(PUBLIC_LAYOUT, spec, address)
}
