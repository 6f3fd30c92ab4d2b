import type { PageRecheckRow } from '../../publishing/results/recheck-row.ts'
import { CTRIP_LIST, ctripResultDetail, publicCtripUrl } from './ctrip-addresses.ts'
import { prepareCtripContent } from './ctrip-content.ts'
import { CTRIP_PAGES } from './ctrip-window.ts'

export const CTRIP_RECHECK: PageRecheckRow = {
  pages: CTRIP_PAGES,
  publicUrl: publicCtripUrl,
  prepare: (article) => ({ content: prepareCtripContent(article) }),
  manager: { url: CTRIP_LIST, detail: ctripResultDetail },
}
