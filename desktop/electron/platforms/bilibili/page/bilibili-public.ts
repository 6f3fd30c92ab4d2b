import { all } from '../../../page/elements.ts'
import { allVisible } from '../../../page/visibility.ts'
import { sameList } from '../../kit/lists.ts'
import { pinnedImages } from '../../kit/page/images.ts'
import { findPublicArticle } from '../../kit/page/public-article.ts'
import { imageKeysIn } from '../../kit/staged/page/staged-draft.ts'
import type { StagedSpec } from '../../kit/staged/staged-commands.ts'
import { publicBilibiliUrl } from '../bilibili-addresses.ts'
import type { BilibiliCommands } from '../bilibili-commands.ts'
import { imageKey } from './bilibili-image-keys.ts'

const TITLE = '.opus-module-title'
const TEXT = '.opus-module-content,#read-article-holder,.article-content'

/** The images are only reported: they load as the page is scrolled. */
export function checkPublicPage(
  spec: StagedSpec,
  address: string,
): BilibiliCommands['public']['answer'] {
  const url = publicBilibiliUrl(address) ?? ''
  const { found, isOther, body, textMatch } = findPublicArticle(
    {
      headings: allVisible(document, `h1,${TITLE}`),
      isInText: (heading) => !heading.matches(TITLE) && heading.closest(TEXT) !== null,
      containers: allVisible(document, `article,${TEXT}`),
    },
    spec,
  )
  const keys = body && imageKeysIn(body, { imageKey })
  return {
    matches: url !== '' && found,
    url,
    isOther,
    textMatch,
    imagesMatch: pinnedImages(spec) && sameList(keys, spec.imageKeys ?? []),
    observedImages: body ? all(body, 'img').length : 0,
  }
}
