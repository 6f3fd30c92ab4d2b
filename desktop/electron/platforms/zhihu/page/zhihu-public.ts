import { only, outermost } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { allVisible } from '../../../page/visibility.ts'
import type { PublicCheck } from '../../kit/common-commands.ts'
import { pinnedImages } from '../../kit/page/images.ts'
import { showsTitle, textMatch } from '../../kit/page/text-match.ts'
import { zhihuArticleId, zhihuArticleUrl } from '../zhihu-addresses.ts'
import type { PublishedSpec } from '../zhihu-commands.ts'
import { holdsArticle } from './zhihu-content.ts'
import { imagesOf, publishedKey } from './zhihu-images.ts'

const HEADING = 'h1.Post-Title,[itemprop=headline]'
const BODY = '.Post-RichTextContainer .RichText,.Post-RichTextContainer,[itemprop=articleBody]'

export function checkPublicPage(spec: PublishedSpec, address: string): PublicCheck {
  const id = zhihuArticleId(address)
  if (id === undefined || id !== spec.draftId) return { matches: false }
  const heading = only(allVisible(document, HEADING))
  const title = canonicalText(heading?.innerText)
  const articleText = (body: HTMLElement): string => {
    const text = canonicalText(body.innerText)
    return heading && body.contains(heading) ? text.replace(title, '') : text
  }
  // The outermost match keeps images beside the text, and a second copy of the article is no proof.
  const bodies = allVisible(document, BODY)
  const matching = outermost(bodies.filter((body) => textMatch(articleText(body), spec.text)))
  const content = outermost(bodies).length === 1 ? only(matching) : undefined
  const text = content ? articleText(content) : ''
  const found = heading !== undefined && content !== undefined
  return {
    matches: found && showsTitle(heading, spec.title),
    textMatch: textMatch(text, spec.text),
    integrityMatches:
      found &&
      title === canonicalText(spec.title) &&
      pinnedImages(spec) &&
      holdsArticle(content, spec, { text, images: imagesOf(content, publishedKey) }),
    url: zhihuArticleUrl(id),
  }
}
