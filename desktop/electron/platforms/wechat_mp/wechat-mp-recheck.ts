import type { PageResultSource } from '../../publishing/results/result-source.ts'
import {
  HOME_PATH,
  isWechatMpPublicationHistory,
  ORIGIN,
  publicWechatMpNavigationUrl,
  publicWechatMpUrl,
} from './wechat-mp-addresses.ts'
import { prepareWechatMpContent } from './wechat-mp-content.ts'
import { WECHAT_MP_PAGES } from './wechat-mp-window.ts'

export const WECHAT_MP_RECHECK: PageResultSource = {
  pages: WECHAT_MP_PAGES,
  publicUrl: publicWechatMpUrl,
  prepare: (article) => ({ content: prepareWechatMpContent(article) }),
  manager: {
    // The history's address holds the session's number, which only the home page's menu tells.
    url: `${ORIGIN}/`,
    homePath: HOME_PATH,
    isAt: ({ href }) => isWechatMpPublicationHistory(href),
    rowLink: (address) => publicWechatMpNavigationUrl(address) ?? address,
  },
}
