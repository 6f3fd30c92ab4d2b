import type { PageResultSource } from '../../publishing/results/result-source.ts'
import { BAIJIAHAO_LIST, publicBaijiahaoUrl, secureArticleLink } from './baijiahao-addresses.ts'
import { prepareBaijiahaoContent } from './baijiahao-content.ts'
import { BAIJIAHAO_PAGES } from './baijiahao-window.ts'

export const BAIJIAHAO_RECHECK = {
  pages: BAIJIAHAO_PAGES,
  publicUrl: publicBaijiahaoUrl,
  prepare: (article) => ({ content: prepareBaijiahaoContent(article) }),
  manager: { url: BAIJIAHAO_LIST, rowLink: secureArticleLink },
} satisfies PageResultSource
