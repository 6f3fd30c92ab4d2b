import { allVisible } from '../../../page/visibility.ts'
import type { PublicCheck } from '../../kit/common-commands.ts'
import { SHOWN } from '../../kit/page/page-basics.ts'
import { findPublicArticle } from '../../kit/page/public-article.ts'
import type { StagedSpec } from '../../kit/staged/staged-commands.ts'
import { publicBaijiahaoUrl } from '../baijiahao-addresses.ts'

const AUTHOR = '[data-testid="author-name"]'
const TIME = '[data-testid="updatetime"]'
/** Newer pages have a plain block for a heading, beside the byline. */
const HEADINGS = `h1,#header:has(${AUTHOR}):has(${TIME}) > div:not(:has(${AUTHOR},${TIME}),${AUTHOR},${TIME})`
const TEXT = 'article,[data-testid="article"]'

export function checkPublicPage(spec: StagedSpec, address: string): PublicCheck {
  const url = publicBaijiahaoUrl(address) ?? ''
  const { found, isOther } = findPublicArticle(
    {
      headings: allVisible(document, HEADINGS, SHOWN),
      isInText: (heading) => heading.closest(TEXT) !== null,
      containers: allVisible(document, `${TEXT},[class*=article]`, SHOWN),
    },
    spec,
  )
  return { matches: url !== '' && found, url, isOther }
}
