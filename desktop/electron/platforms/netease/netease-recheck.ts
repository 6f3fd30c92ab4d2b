import type { PageResultSource } from '../../publishing/results/result-source.ts'
import { isNeteaseList, NETEASE_LIST, publicNeteaseUrl } from './netease-addresses.ts'
import { prepareNeteaseContent } from './netease-content.ts'
import { NETEASE_PAGES } from './netease-window.ts'

export const NETEASE_RECHECK: PageResultSource = {
  pages: NETEASE_PAGES,
  publicUrl: publicNeteaseUrl,
  prepare: (article) => ({ content: prepareNeteaseContent(article) }),
  manager: {
    url: NETEASE_LIST,
    isAt: ({ href }) => isNeteaseList(href),
    linksOnly: true,
    refresh: (browser, query) => browser.refreshNeteaseResult(query),
    ownVersion: {
      member: 'neteaseRecheckVersion',
      outdatedText: '网易号结果核验脚本尚未更新，请刷新发布脚本后再核验',
    },
  },
}
