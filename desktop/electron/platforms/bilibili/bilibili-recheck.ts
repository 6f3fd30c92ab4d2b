import type { PageResultSource } from '../../publishing/results/result-source.ts'
import { BILIBILI_LIST, publicBilibiliUrl } from './bilibili-addresses.ts'
import { prepareBilibiliContent } from './bilibili-content.ts'
import { BILIBILI_PAGES } from './bilibili-window.ts'

export const BILIBILI_RECHECK = {
  pages: BILIBILI_PAGES,
  publicUrl: publicBilibiliUrl,
  prepare: (article) => ({ content: prepareBilibiliContent(article) }),
  manager: { url: BILIBILI_LIST, draftsUrl: `${BILIBILI_LIST}?tab=drafts` },
} satisfies PageResultSource
