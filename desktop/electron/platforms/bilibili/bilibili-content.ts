import type { ClaimedArticle } from '../../publishing/adapter-contract.ts'
import { isWellFormedText } from '../../publishing/checkpoints/checkpoint-fields.ts'
import type { PreparedContent } from '../../publishing/content/prepared-content.ts'
import { prepareWithVisibleTitle } from '../kit/staged/staged-content.ts'

const INVISIBLE_TITLE = '专栏标题须包含可见文字，请修改来源文章后重新创建任务'

const TOPIC = /#\s*([^\s#]+)/gu
const TRAILING_PUNCTUATION = /[，。！？；：、,.!?;:…）)\]】}>》〉"']+$/u
const MAX_TOPICS = 5
const MAX_TOPIC_LENGTH = 40
const MAX_SCANNED_LENGTH = 200_000

export function prepareBilibiliContent(article: ClaimedArticle): PreparedContent {
  return prepareWithVisibleTitle('bilibili', article, INVISIBLE_TITLE)
}

/** The topics that a text names with `#`. None is ever made up from its words. */
export function parseBilibiliContentTopics(text: string): readonly string[] {
  if (!isWellFormedText(text, MAX_SCANNED_LENGTH)) return []
  const topics = [...text.matchAll(TOPIC)]
    .map(([, token = '']) => token.replace(TRAILING_PUNCTUATION, '').normalize('NFC'))
    .filter((topic) => topic !== '' && topic.length <= MAX_TOPIC_LENGTH)
  return Object.freeze([...new Set(topics)].slice(0, MAX_TOPICS))
}
