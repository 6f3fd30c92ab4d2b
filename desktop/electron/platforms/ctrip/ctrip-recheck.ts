import type { PageResultSource } from '../../publishing/results/result-source.ts'
import { CTRIP_LIST, ctripResultDetail, publicCtripUrl } from './ctrip-addresses.ts'
import { prepareCtripContent } from './ctrip-content.ts'
import { CTRIP_PAGES } from './ctrip-window.ts'

export const CTRIP_RECHECK: PageResultSource = {
  pages: CTRIP_PAGES,
  publicUrl: publicCtripUrl,
  prepare: (article) => ({ content: prepareCtripContent(article) }),
  manager: { url: CTRIP_LIST, detail: ctripResultDetail },
}
