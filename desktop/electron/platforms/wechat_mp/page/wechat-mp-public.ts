/** The public article: whether it is ours, and whether it is the same in every detail. */
import { innermost, outermost } from '../../../page/elements.ts'
import { scrollToCentre } from '../../../page/hit-test.ts'
import { allVisible } from '../../../page/visibility.ts'
import { areArticleImages, isUploaded } from '../../kit/page/images.ts'
import { findPublicArticle } from '../../kit/page/public-article.ts'
import { showsTitle } from '../../kit/page/text-match.ts'
import { publicWechatMpNavigationUrl } from '../wechat-mp-addresses.ts'
import type { PublicState, WechatMpSpec } from '../wechat-mp-commands.ts'
import { contentImages } from './wechat-mp-fields.ts'
import { structureOf } from './wechat-mp-structure.ts'

export function checkPublicPage(spec: WechatMpSpec, address: string): PublicState {
  const { published, url, textMatch, ambiguous, diagnostic } = readArticle(spec, address)
  const integrityMatches =
    published &&
    textMatch === 'exact' &&
    diagnostic.publicStructureMatch &&
    diagnostic.publicImagesMatch
  return { published, matches: published, textMatch, integrityMatches, ambiguous, url, diagnostic }
}

/** The page loads an image only once it comes into view. */
export function revealPublicImage(spec: WechatMpSpec, address: string) {
  const { published, images, diagnostic } = readArticle(spec, address)
  const isOurs =
    published && diagnostic.publicStructureMatch && images.length === spec.images.length
  const pending = isOurs
    ? images.find(({ key, loaded }, index) => !loaded || key !== spec.imageKeys?.[index])
    : undefined
  if (pending) scrollToCentre(pending.element)
  return { revealed: pending !== undefined, diagnostic }
}

function readArticle(spec: WechatMpSpec, address: string) {
  const url = publicWechatMpNavigationUrl(address) ?? ''
  const headings = allVisible(document, '#activity-name,h1')
  const containers = allVisible(document, '#js_content,article,.rich_media_content')
  // The article's own text may have a first-level heading.
  const isInText = (heading: Element) => heading.closest('#js_content') !== null
  const found = findPublicArticle({ headings, isInText, containers }, spec)
  const areIndependent = outermost(containers).length > 1 || innermost(found.matching).length > 1
  const body = areIndependent ? undefined : found.body
  const titleMatch = showsTitle(found.heading, spec.title)
  const structure = structureOf(body, spec)
  const images = contentImages(body)
  return {
    published: url !== '' && titleMatch && body !== undefined,
    url,
    textMatch: body ? found.textMatch : '',
    ambiguous: found.ambiguous || areIndependent,
    images,
    diagnostic: {
      publicUrlValid: url !== '',
      publicTitleMatch: titleMatch,
      publicTextMatch: body !== undefined,
      publicStructureMatch: structure.matches,
      publicParagraphsMatch: structure.paragraphs,
      publicFormatsMatch: structure.formats,
      publicImagesMatch: areArticleImages(images, { imageKeys: [], ...spec }),
      publicImageCount: images.length,
      publicImageLoaded: images.filter(isUploaded).length,
      publicExpectedImageCount: spec.images.length,
      publicHeadingCount: found.titles.length,
      publicBodyCount: outermost(found.matching).length,
    },
  }
}
