import { cutText } from '../../core/cut-text.ts'
import type { ClaimedArticle } from '../../publishing/adapter-contract.ts'
import type { PreparedContent } from '../../publishing/content/prepared-content.ts'
import { preparePublishingContent } from '../../publishing/content/publishing-content.ts'
import { PUBLISHING_PLATFORMS } from '../../publishing/publishing-platforms.ts'
import { parseContentTopics } from '../kit/content-topics.ts'
import type { FieldValues } from './sohu-commands.ts'

const LOWER_HEADING = /(<\/?)h[3-6](?=[\s>])/giu
const KEYWORD_SEPARATORS = /[：:，,、\s]+/u
const MAX_SUMMARY_LENGTH = 120
const MAX_KEYWORDS = 3
const MAX_TOPICS = 3

/** The editor has no heading below the second level. */
export function prepareSohuContent(article: ClaimedArticle): PreparedContent {
  const content = article.content.replaceAll(LOWER_HEADING, '$1h2')
  return preparePublishingContent({ ...article, content }, PUBLISHING_PLATFORMS.sohu)
}

/** What the fields below the editor are told of an article. */
export function sohuFieldValues({
  title,
  plain,
}: Pick<PreparedContent, 'title' | 'plain'>): FieldValues {
  return {
    summary: cutText(plain, MAX_SUMMARY_LENGTH),
    keywords: title.split(KEYWORD_SEPARATORS).filter(Boolean).slice(0, MAX_KEYWORDS).join(' '),
    topics: parseContentTopics(`${title}\n${plain}`, MAX_TOPICS),
  }
}
