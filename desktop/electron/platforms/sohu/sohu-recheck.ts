import type { PageRecheckRow } from '../../publishing/results/recheck-row.ts'
import { publicSohuUrl, SOHU_LIST } from './sohu-addresses.ts'
import { prepareSohuContent } from './sohu-content.ts'
import { SOHU_PAGES } from './sohu-window.ts'

export const SOHU_RECHECK: PageRecheckRow = {
  pages: SOHU_PAGES,
  publicUrl: publicSohuUrl,
  prepare: (article) => ({ content: prepareSohuContent(article) }),
  manager: { url: SOHU_LIST },
}
