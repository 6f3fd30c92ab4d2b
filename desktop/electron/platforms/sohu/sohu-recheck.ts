import type { PageResultSource } from '../../publishing/results/result-source.ts'
import { publicSohuUrl, SOHU_LIST } from './sohu-addresses.ts'
import { prepareSohuContent } from './sohu-content.ts'
import { SOHU_PAGES } from './sohu-window.ts'

export const SOHU_RECHECK: PageResultSource = {
  pages: SOHU_PAGES,
  publicUrl: publicSohuUrl,
  prepare: (article) => ({ content: prepareSohuContent(article) }),
  manager: { url: SOHU_LIST },
}
