import { all, only, outermost } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { allVisible } from '../../../page/visibility.ts'
import type { PublicCheck } from '../../kit/common-commands.ts'
import { sameList } from '../../kit/lists.ts'
import { sourceOf } from '../../kit/page/images.ts'
import { soleAddress } from '../../kit/page/linked-article.ts'
import { SHOWN, wordsOf } from '../../kit/page/page-basics.ts'
import { readable, showsOther, textMatch } from '../../kit/page/text-match.ts'
import { publicCsdnUrl } from '../csdn-addresses.ts'
import type { CsdnSpec } from '../csdn-commands.ts'
import { imageKeysOf } from './csdn-images.ts'

const RESULT_LABELS = /查看文章|浏览文章|打开文章/u

/** A page that has taken the editor's place says by its link's name that it leads to the post. */
export function namedResultLink(): HTMLAnchorElement | undefined {
  const links = allVisible<HTMLAnchorElement>(document, 'a[href]', SHOWN).filter(
    (link) => articleOf(link.href) && RESULT_LABELS.test(wordsOf(link)),
  )
  return soleAddress(links, articleOf)
}

export function checkPublicPage(spec: Omit<CsdnSpec, 'markdown'>, address: string): PublicCheck {
  const url = articleOf(address)
  if (!url) return { matches: false }
  const shown = (selector: string) => allVisible(document, selector, SHOWN)
  const heading = only(shown('h1.title-article,#articleContentId')) ?? only(shown('h1'))
  const body = only(shown('#content_views')) ?? only(outermost(shown('.article_content,article')))
  if (!heading || !body) return { matches: false, textMatch: '', integrityMatches: false, url }

  const verdict = textMatch(body.innerText, spec.text)
  const isOther = showsOther(heading, [body.innerText], spec)
  const imageKeys = imageKeysOf(all<HTMLImageElement>(body, 'img').map(sourceOf))
  // A later recheck doesn't know the identities, and sends an empty list.
  const imagesMatch =
    imageKeys.length === spec.images.length &&
    (!spec.imageKeys?.length || sameList(imageKeys, spec.imageKeys))
  const matches =
    readable(heading.innerText) === readable(spec.title) && verdict !== '' && imagesMatch
  const isTitleExact = canonicalText(heading.innerText) === canonicalText(spec.title)
  const integrityMatches = matches && isTitleExact && verdict === 'exact'
  return { matches, textMatch: verdict, integrityMatches, url, isOther }
}

/** The platform's own links carry tracking keys, of which none is handed on. */
export function articleOf(address: string): string | null {
  return publicCsdnUrl(address.replace(/[?#].*/u, ''))
}
