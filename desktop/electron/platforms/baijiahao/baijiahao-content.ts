import type { ClaimedArticle } from '../../publishing/adapter-contract.ts'
import type { PreparedContent } from '../../publishing/content/prepared-content.ts'
import { prepareWithVisibleTitle } from '../kit/adapter-content.ts'

const INVISIBLE_TITLE = '百家号标题须包含可见文字，请修改来源文章后重新创建任务'

export function prepareBaijiahaoContent(article: ClaimedArticle): PreparedContent {
  return prepareWithVisibleTitle('baijiahao', article, INVISIBLE_TITLE)
}
