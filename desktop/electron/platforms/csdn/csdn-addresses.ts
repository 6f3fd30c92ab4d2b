import { CSDN } from '../../core/settings/platforms.ts'
import { publicAddress } from '../kit/article-address.ts'

const ARTICLE_PATH = /^(\/[^/]+\/article\/details\/\d+)\/?$/u

/** The one text for every address of a public article. */
export function publicCsdnUrl(address: string): string | null {
  const url = publicAddress(address)
  const path = url?.hostname === CSDN.articleHost && ARTICLE_PATH.exec(url.pathname)?.[1]
  return path ? `https://${CSDN.articleHost}${path}` : null
}
