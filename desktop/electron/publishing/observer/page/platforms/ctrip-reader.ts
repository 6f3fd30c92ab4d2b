import { CTRIP } from '../../../../core/settings/platforms.ts'
import { observeCards, recheckCards, type CardList } from '../lists/card-list.ts'
import { COMMON_STATUS_WORDS, stateNamed, withText } from '../lists/list-records.ts'
import type { PlatformReader } from '../platform-reader.ts'

const STATUS_WORDS = { ...COMMON_STATUS_WORDS, 'published-record': ['已发布', '发布成功'] }

const CONTENT_LIST: CardList = {
  path: CTRIP.listPath,
  card: '.c-m-c-container',
  title: '.right-container > .top-title-bg > .title',
  time: '.publish-status > .date',
  status: '.publish-status > .status',

  judge({ label, own }) {
    // A rejection lies over the cover, whatever the label beside it still says.
    const rejections = withText(own('.not-approved-bg > .text'), '审核未通过')
    if (rejections.length > 1) return { state: 'ambiguous' }
    const state = stateNamed(label, STATUS_WORDS) ?? 'normal'
    const isRejected = rejections.length === 1 && state !== 'pending-review'
    return { state: isRejected ? 'review-rejected' : state }
  },
}

export const ctripReader: PlatformReader = {
  creatorHost: CTRIP.creatorHost,
  findRecord: (page) => observeCards(page, CONTENT_LIST),
  recheck: (page) => recheckCards(page, CONTENT_LIST),
}
