import type { PlatformKey } from '#bridge/platforms.ts'
import type { ClaimedArticle } from '../../../publishing/adapter-contract.ts'
import type { PreparedContent } from '../../../publishing/content/prepared-content.ts'
import { preparePublishingContent } from '../../../publishing/content/publishing-content.ts'
import { normalizePublishingText } from '../../../publishing/content/publishing-text.ts'
import { publishFail } from '../../../publishing/publishing-error.ts'
import { PUBLISHING_PLATFORMS } from '../../../publishing/publishing-platforms.ts'

/** A title of nothing but zero-width characters would match an empty field. */
export function prepareWithVisibleTitle(
  platformKey: PlatformKey,
  article: ClaimedArticle,
  invisibleTitleText: string,
): PreparedContent {
  const platform = PUBLISHING_PLATFORMS[platformKey]
  const content = preparePublishingContent(article, platform)
  if (!normalizePublishingText(content.title)) {
    publishFail(`${platform.errorPrefix}_TITLE_INVALID`, invisibleTitleText)
  }
  return content
}
