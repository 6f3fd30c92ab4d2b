import type { ClaimedArticle } from '../../publishing/adapter-contract.ts'
import type { PreparedContent } from '../../publishing/content/prepared-content.ts'
import { preparePublishingContent } from '../../publishing/content/publishing-content.ts'
import { PUBLISHING_PLATFORMS } from '../../publishing/publishing-platforms.ts'

export function prepareZhihuContent(article: ClaimedArticle): PreparedContent {
  return preparePublishingContent(article, PUBLISHING_PLATFORMS.zhihu)
}
