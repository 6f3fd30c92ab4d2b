import type { PageResultSource } from '../../publishing/results/result-source.ts'
import { zhihuArticleId, zhihuUrl } from './zhihu-addresses.ts'
import { prepareZhihuContent } from './zhihu-content.ts'
import { ZHIHU_PAGES } from './zhihu-window.ts'

/** No list is read: a post is found by its receipt, or by the checkpoint that names its draft. */
export const ZHIHU_RECHECK: PageResultSource = {
  pages: ZHIHU_PAGES,
  publicUrl: zhihuUrl,
  prepare: (article) => ({
    content: prepareZhihuContent(article),
    publicInput: (url) => ({ draftId: zhihuArticleId(url) }),
  }),
}
