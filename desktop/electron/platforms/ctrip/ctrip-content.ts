import type { ClaimedArticle } from '../../publishing/adapter-contract.ts'
import type { PreparedContent } from '../../publishing/content/prepared-content.ts'
import { prepareWithVisibleTitle } from '../kit/adapter-content.ts'

const INVISIBLE_TITLE = '携程标题须包含可见文字，请修改来源文章后重新创建任务'

export function prepareCtripContent(article: ClaimedArticle): PreparedContent {
  return prepareWithVisibleTitle('ctrip', article, INVISIBLE_TITLE)
}
