import type { ClaimedArticle } from '../../publishing/adapter-contract.ts'
import type { PreparedContent } from '../../publishing/content/prepared-content.ts'
import { preparePublishingContent } from '../../publishing/content/publishing-content.ts'
import { normalizePublishingText } from '../../publishing/content/publishing-text.ts'
import { titleWeight } from '../../publishing/content/source-publication.ts'
import { publishFail } from '../../publishing/publishing-error.ts'
import { PUBLISHING_PLATFORMS } from '../../publishing/publishing-platforms.ts'
import { MAX_CARDS } from './shared/note-identity.ts'

/** About what fits on one. The platform breaks earlier: it keeps paragraphs whole, and images take room. */
const CARD = { lines: 16, lineLength: 16 }

/** The source editor takes longer titles than the final form, which would refuse them too late. */
export function prepareXiaohongshuContent(article: ClaimedArticle): PreparedContent {
  const platform = PUBLISHING_PLATFORMS.xiaohongshu
  const title = article.title.trim()
  if (!normalizePublishingText(title)) {
    publishFail('XHS_TITLE_INVALID', '小红书标题须包含可见文字，请修改来源标题后重新创建任务')
  }
  if (titleWeight(title) > platform.titleLimit) {
    publishFail(
      'XHS_TITLE_INVALID',
      '小红书最终笔记标题最多 20 字（按平台规则计数，英文和数字按半字计），请缩短来源标题后重新创建任务',
    )
  }
  const content = preparePublishingContent(article, platform)
  // Cards show no dividers, and one in the draft would be taken for something foreign.
  return { ...content, html: content.html.replaceAll('<hr>', '') }
}

/** Only a note with images becomes cards. Their number would show when the whole draft is written. */
export function requireFewCards({ images, plain }: PreparedContent<unknown>): void {
  const lines = plain.split('\n').map((line) => Math.ceil(line.length / CARD.lineLength))
  const room = (MAX_CARDS - 1) * CARD.lines
  if (images.length === 0 || lines.reduce((sum, count) => sum + count, 0) <= room) return
  publishFail(
    'XHS_CONTENT_LENGTH',
    `小红书带图笔记最多排成 ${MAX_CARDS} 张卡片，正文过长，请缩短来源文章后重新创建任务`,
  )
}
