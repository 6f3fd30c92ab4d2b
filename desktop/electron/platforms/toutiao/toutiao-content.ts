import type { ClaimedArticle } from '../../publishing/adapter-contract.ts'
import type { PreparedContent } from '../../publishing/content/prepared-content.ts'
import { preparePublishingContent } from '../../publishing/content/publishing-content.ts'
import { normalizePublishingText } from '../../publishing/content/publishing-text.ts'
import { publishFail } from '../../publishing/publishing-error.ts'
import { PUBLISHING_PLATFORMS } from '../../publishing/publishing-platforms.ts'
import type { RevenueOptions } from './toutiao-commands.ts'

/** Set for every article, whatever the account remembers from its last one. */
export const TOUTIAO_PUBLISH_OPTIONS: Readonly<RevenueOptions> = Object.freeze({
  advertise: false,
  publishWeitoutiao: false,
  toutiaoFirst: false,
})

export function prepareToutiaoContent(article: ClaimedArticle): PreparedContent {
  const content = preparePublishingContent(article, PUBLISHING_PLATFORMS.toutiao)
  if (!normalizePublishingText(content.title)) {
    publishFail('TT_TITLE_INVALID', '今日头条标题须包含可见文字，请修改来源文章后重新创建任务')
  }
  return content
}
