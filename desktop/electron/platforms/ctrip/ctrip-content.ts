import type { ClaimedArticle } from '../../publishing/adapter-contract.ts'
import type { PreparedContent } from '../../publishing/content/prepared-content.ts'
import { preparePublishingContent } from '../../publishing/content/publishing-content.ts'
import { normalizePublishingText } from '../../publishing/content/publishing-text.ts'
import { publishFail } from '../../publishing/publishing-error.ts'
import { PUBLISHING_PLATFORMS } from '../../publishing/publishing-platforms.ts'

export function prepareCtripContent(article: ClaimedArticle): PreparedContent {
  const content = preparePublishingContent(article, PUBLISHING_PLATFORMS.ctrip)
  if (!normalizePublishingText(content.title)) {
    publishFail('CTRIP_TITLE_INVALID', '携程标题须包含可见文字，请修改来源文章后重新创建任务')
  }
  return content
}
