import type { ClaimedArticle } from '../../publishing/adapter-contract.ts'
import type { PreparedContent } from '../../publishing/content/prepared-content.ts'
import { prepareWithVisibleTitle } from '../kit/adapter-content.ts'
import { parseContentTopics } from '../kit/content-topics.ts'

const INVISIBLE_TITLE = '专栏标题须包含可见文字，请修改来源文章后重新创建任务'

const MAX_TOPICS = 5

export function prepareBilibiliContent(article: ClaimedArticle): PreparedContent {
  return prepareWithVisibleTitle('bilibili', article, INVISIBLE_TITLE)
}

export function parseBilibiliContentTopics(text: string): readonly string[] {
  return parseContentTopics(text, MAX_TOPICS)
}
