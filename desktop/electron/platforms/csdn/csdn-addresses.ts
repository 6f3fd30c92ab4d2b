import { CSDN } from '../../core/settings/platforms.ts'
import { publicAddress } from '../kit/article-address.ts'

const ARTICLE_PATH = /^(\/[^/]+\/article\/details\/\d+)\/?$/u
const ARTICLE_IN_TEXT = /https:\/\/[^/\s]+\/[^/\s]+\/article\/details\/\d+/giu

/** The one text for every address of a public article. */
export function publicCsdnUrl(address: string): string | null {
  const url = publicAddress(address)
  const path = url?.hostname === CSDN.articleHost && ARTICLE_PATH.exec(url.pathname)?.[1]
  return path ? `https://${CSDN.articleHost}${path}` : null
}

/** Whether Markdown names this article, as a link or as a bare address, which the preview links too. */
export function mentionsArticle(markdown: string, canonicalUrl: string): boolean {
  const addresses = markdown.match(ARTICLE_IN_TEXT) ?? []
  return addresses.some((address) => publicCsdnUrl(address) === canonicalUrl)
}
