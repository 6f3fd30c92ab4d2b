import type { ContentSpec, PublicCheck } from '../../kit/common-commands.ts'
import { comparePublicPage } from '../../kit/page/linked-article.ts'
import { publicSohuUrl } from '../sohu-addresses.ts'
import { bodyText, holdsArticle } from './sohu-content.ts'

const PUBLIC_LAYOUT = {
  canonical: publicSohuUrl,
  heading: '.text-title h1,h1.article-title,h1[itemprop=headline]',
  body: '#mp-editor,article.article,[itemprop=articleBody]',
  bodyText,
  holdsArticle,
}

export function checkPublicPage(spec: ContentSpec, address: string): PublicCheck {
  return comparePublicPage(PUBLIC_LAYOUT, spec, address)
}
