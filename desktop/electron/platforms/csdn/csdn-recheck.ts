import { CSDN } from '../../core/settings/platforms.ts'
import type { PageResultSource } from '../../publishing/results/result-source.ts'
import { publicCsdnUrl } from './csdn-addresses.ts'
import { prepareCsdnContent } from './csdn-content.ts'
import { CSDN_PAGES } from './csdn-window.ts'

/** No list is read: only a post whose address is known can be found again. */
export const CSDN_RECHECK: PageResultSource = {
  pages: { ...CSDN_PAGES, commandHosts: [CSDN.articleHost, CSDN.creatorHost] },
  publicUrl: publicCsdnUrl,
  prepare: (article) => ({ content: prepareCsdnContent(article) }),
}
