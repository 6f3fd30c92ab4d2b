import type { ContentSpec, PublicCheck } from '../../kit/common-commands.ts'
import { comparePublicPage } from '../../kit/page/linked-article.ts'
import { publicNeteaseUrl } from '../netease-addresses.ts'
import { bodyText, holdsArticle } from './netease-content.ts'

const PUBLIC_LAYOUT = {
  canonical: publicNeteaseUrl,
  heading: 'h1:is(.post_title,.article-title,[itemprop=headline])',
  body: '.post_body,.article-body,[itemprop=articleBody]',
  bodyText,
  holdsArticle,
}

export function checkPublicPage(spec: ContentSpec, address: string): PublicCheck {
  return comparePublicPage(PUBLIC_LAYOUT, spec, address)
}
