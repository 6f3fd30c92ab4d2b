import { BILIBILI } from '../../../../core/settings/platforms.ts'
import { readBeijingTime } from '../../../../core/beijing-time.ts'
import { all, only } from '../../../../page/elements.ts'
import { uncoveredBox, uncoveredBoxAround } from '../../../../page/hit-test.ts'
import { shownText } from '../../../../page/page-text.ts'
import {
  allVisible,
  CONCEALED,
  isVisible,
  type VisibilityRule,
} from '../../../../page/visibility.ts'
import type { RuntimeStateResult } from '../../observer-contract.ts'
import { asListAnswer } from '../lists/card-list.ts'
import {
  matchingRow,
  ofSubmission,
  ownElements,
  SHOWN,
  SHOWN_OUTSIDE_CONTENT,
  stateMentioned,
  USER_CONTENT,
  withText,
  type StatusWords,
} from '../lists/list-records.ts'
import { findArticleRow } from '../lists/find-article-row.ts'
import { showsEditor, type ObservedPage } from '../observed-page.ts'
import type { ListAnswer, PlatformReader } from '../platform-reader.ts'
import { COLUMN_LIST, CREATOR_SHELL, findListFrame } from './bilibili-frame.ts'

const DRAFT_LIST = '/opus/management/drafts'

const CARD = '.opus-card'
const CARD_TITLE = '.opus-card-meta__title h3'
const CARD_TIME = /^20\d\d-\d\d-\d\d\d\d:\d\d$/u
const IN_LIST: VisibilityRule = { outside: `${CONCEALED}, ${USER_CONTENT}` }

const STATUS_WORDS: StatusWords = {
  'pending-review': ['审核中', '待审核'],
  'review-rejected': ['未通过', '不通过', '发布失败'],
  'not-published': ['已删除', '已撤回', '已下线', '草稿'],
  'published-record': [],
}

export const bilibiliReader: PlatformReader = {
  creatorHost: BILIBILI.creatorHost,
  challengePanels: '.geetest_panel, .geetest_box, .geetest_captcha, .bili-captcha',
  findRecord: readColumns,

  recheck(page, observed) {
    const found = readDrafts(page)
    if (found) return found
    const card = readColumns(page)
    if (card) return asListAnswer(card)
    return page.path === COLUMN_LIST ? findArticleRow(page, observed) : undefined
  },
}

/** A list stands at its own address, or in the creator shell's frame. */
function findList(
  page: ObservedPage,
  path: string,
  rule: VisibilityRule,
): { list: Document; frame?: HTMLIFrameElement } | undefined {
  if (page.path === path) return { list: document }
  if (page.path !== CREATOR_SHELL) return undefined
  return findListFrame(allVisible(document, 'iframe', rule), page.address, path)
}

function readColumns(page: ObservedPage): RuntimeStateResult | undefined {
  const { list, frame } = findList(page, COLUMN_LIST, IN_LIST) ?? {}
  if (!list?.querySelector(CARD)) {
    return page.path === CREATOR_SHELL ? { state: 'normal' } : undefined
  }
  const titles = allVisible(list, `${CARD} ${CARD_TITLE}`, IN_LIST)
  const cards = (page.title ? withText(titles, page.title) : []).map((title) =>
    readCard(title, page.now, frame),
  )
  const [card, ...others] = ofSubmission(cards, page.since)
  return others.length > 0 ? { state: 'ambiguous' } : (card ?? { state: 'normal' })
}

function readCard(title: Element, now: number, frame?: HTMLIFrameElement): RuntimeStateResult {
  const card = title.closest(CARD)
  if (!card || !Number.isFinite(now)) return { state: 'normal' }
  const own = ownElements(card, CARD, IN_LIST)
  const badges = own('.opus-card-meta-status .reason')
  const counts = own('.opus-card-meta-data')
  const isAsKnown = own(CARD_TITLE).length === 1 && badges.length <= 1 && counts.length <= 1
  const time = shownText(only(own('.opus-card-meta-status .ctime')))
  const submittedAt = CARD_TIME.test(time) ? readBeijingTime(time, now) : undefined
  if (!isAsKnown || submittedAt === undefined) return { state: 'normal' }

  // A published column has no badge, only its counts.
  const badge = shownText(badges[0]).replace(/^●/u, '')
  if (badge || counts.length !== 1) {
    return matchingRow(stateMentioned(badge, STATUS_WORDS) ?? 'normal', submittedAt)
  }
  const box = uncoveredBox(title)
  const target = box && frame ? uncoveredBoxAround(frame, box) : box
  return { ...matchingRow('published-record', submittedAt), ...(target && { target }) }
}

function readDrafts(page: ObservedPage): ListAnswer | undefined {
  const list = findList(page, DRAFT_LIST, SHOWN)?.list
  if (!list || !page.title || showsEditor(SHOWN, list)) return undefined

  const titles = allVisible(
    list,
    '.draft-list .draft-card .draft-card__title',
    SHOWN_OUTSIDE_CONTENT,
  )
  const [title, ...others] = withText(titles, page.title)
  if (!title) return { state: 'not-found', draftList: true }
  if (others.length > 0) return { state: 'ambiguous', draftList: true }

  const card = title.closest('.draft-card')
  const isDraft = card && isVisible(card, SHOWN) && all(card, '.draft-card__title').length === 1
  return {
    state: isDraft ? 'draft' : 'not-found',
    draftList: true,
    titleMatched: true,
    evidence: 'matching-draft-card',
  }
}
