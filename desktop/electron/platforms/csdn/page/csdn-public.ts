import { all, only, outermost } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { allVisible } from '../../../page/visibility.ts'
import type { PublicCheck } from '../../kit/common-commands.ts'
import { sameList } from '../../kit/lists.ts'
import { clickTarget } from '../../kit/page/controls.ts'
import { sourceOf } from '../../kit/page/images.ts'
import { documentMarks, SHOWN } from '../../kit/page/page-basics.ts'
import { readable, textMatch } from '../../kit/page/text-match.ts'
import { publicCsdnUrl } from '../csdn-addresses.ts'
import type { CsdnCommands, CsdnSpec } from '../csdn-commands.ts'
import { imageKeysOf } from './csdn-images.ts'

const ARTICLE_LINK = 'a[href*="/article/details/"]'

/** By address: what the page linked to before anything went out leads to others' posts, or older ones. */
interface Marks {
  __vyrCsdnOtherPosts: Set<string | null>
}

export function noteOtherPosts(): void {
  const links = allVisible<HTMLAnchorElement>(document, ARTICLE_LINK, SHOWN)
  documentMarks<Marks>().__vyrCsdnOtherPosts = new Set(links.map(articleOf))
}

export function resultLink(): { url: string | null } {
  const addresses = new Set(resultLinks().map(articleOf))
  return { url: only([...addresses]) ?? null }
}

export function resultTarget(): CsdnCommands['result-target']['answer'] {
  const links = resultLink().url ? resultLinks() : []
  const link = links.find(({ text }) => /查看文章|浏览文章|打开文章/u.test(text)) ?? links[0]
  return (link && clickTarget(link, 'open-result')) ?? { ready: false }
}

export function checkPublicPage(spec: Omit<CsdnSpec, 'markdown'>, address: string): PublicCheck {
  const url = articleOf({ href: address })
  if (!url) return { matches: false }
  const shown = (selector: string) => allVisible(document, selector, SHOWN)
  const heading = only(shown('h1.title-article,#articleContentId')) ?? only(shown('h1'))
  const body = only(shown('#content_views')) ?? only(outermost(shown('.article_content,article')))
  if (!heading || !body) return { matches: false, textMatch: '', integrityMatches: false, url }

  const verdict = textMatch(body.innerText, spec.text)
  const imageKeys = imageKeysOf(all<HTMLImageElement>(body, 'img').map(sourceOf))
  // A later recheck doesn't know the identities, and sends an empty list.
  const imagesMatch =
    imageKeys.length === spec.images.length &&
    (!spec.imageKeys?.length || sameList(imageKeys, spec.imageKeys))
  const matches =
    readable(heading.innerText) === readable(spec.title) && verdict !== '' && imagesMatch
  const isTitleExact = canonicalText(heading.innerText) === canonicalText(spec.title)
  const integrityMatches = matches && isTitleExact && verdict === 'exact'
  return { matches, textMatch: verdict, integrityMatches, url }
}

function resultLinks(): HTMLAnchorElement[] {
  const links = allVisible<HTMLAnchorElement>(document, ARTICLE_LINK, SHOWN)
  const ofSuccessDialog = only(links.filter((link) => link.matches('.success-modal-btn')))
  if (ofSuccessDialog) return [ofSuccessDialog]
  const others = documentMarks<Marks>().__vyrCsdnOtherPosts
  return links.filter((link) => articleOf(link) && !others?.has(articleOf(link)))
}

/** The platform's own links carry tracking keys, of which none is handed on. */
function articleOf({ href }: { href: string }): string | null {
  return publicCsdnUrl(href.replace(/[?#].*/u, ''))
}
