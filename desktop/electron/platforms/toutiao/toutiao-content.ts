import type { ClaimedArticle } from '../../publishing/adapter-contract.ts'
import type { PreparedContent } from '../../publishing/content/prepared-content.ts'
import { prepareWithVisibleTitle } from '../kit/adapter-content.ts'
import type { RevenueOptions } from './toutiao-commands.ts'

const INVISIBLE_TITLE = '今日头条标题须包含可见文字，请修改来源文章后重新创建任务'

/** Set for every article, whatever the account remembers from its last one. */
export const TOUTIAO_PUBLISH_OPTIONS: Readonly<RevenueOptions> = Object.freeze({
  advertise: false,
  publishWeitoutiao: false,
  toutiaoFirst: false,
})

export function prepareToutiaoContent(article: ClaimedArticle): PreparedContent {
  return prepareWithVisibleTitle('toutiao', article, INVISIBLE_TITLE)
}
