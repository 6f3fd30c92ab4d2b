import { TOUTIAO } from '../../../../core/settings/platforms.ts'
import { findArticleRow } from '../lists/find-article-row.ts'
import type { PlatformReader, RowRules } from '../platform-reader.ts'

const ARTICLE_LIST = '/profile_v4/graphic/articles'

const ROW_RULES: RowRules = {
  hasHiddenEditors: true,
  hasShortDates: true,
  header: '.article-card-bone > .title-wrap',
  outranksRequirement: true,
}

export const toutiaoReader: PlatformReader = {
  creatorHost: TOUTIAO.creatorHost,
  rowRules: (page) => (page.path === ARTICLE_LIST ? ROW_RULES : undefined),
  recheck: (page, observed) =>
    page.path === ARTICLE_LIST ? findArticleRow(page, observed) : undefined,
}
