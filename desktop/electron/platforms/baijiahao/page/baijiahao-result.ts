/** What follows a submission: a page that says so, then the list of posts with the review's state. */
import { ancestorsOf } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { allVisible, HANDOFF_NOTICE } from '../../../page/visibility.ts'
import type { Refusal } from '../../kit/common-commands.ts'
import { blankPage, pageBeforeClick } from '../../kit/page/click-answer.ts'
import { BUTTONS, labelled } from '../../kit/page/controls.ts'
import { refusal, SHOWN, wordsOf } from '../../kit/page/page-basics.ts'
import { isDisabled, wholeBox } from '../../kit/staged/page/publish-controls.ts'
import {
  isOfSubmission,
  offerArticleLink,
  refuseResult,
  resultTarget,
  stampsIn,
  textLeaves,
} from '../../kit/staged/page/result-links.ts'
import type { ResultRequest, ResultTarget, ReviewStatus } from '../../kit/staged/staged-commands.ts'
import { BAIJIAHAO_LIST, publicBaijiahaoUrl, secureArticleLink } from '../baijiahao-addresses.ts'
import type { BaijiahaoCommands } from '../baijiahao-commands.ts'
import { BAIJIAHAO_DRAFT } from './baijiahao-fields.ts'
import { BAIJIAHAO_GUARD } from './baijiahao-guard.ts'

/** An article may say anything. */
const OF_PLATFORM = { ...SHOWN, outside: `[contenteditable],article,textarea,${HANDOFF_NOTICE}` }
const SUBMITTED =
  /^(?:作品)?(?:提交|发布)成功(?:[，,]?(?:正在审核中|待审核|请耐心等待审核))?[。.！!]*$/u

const BADGES: readonly (readonly [RegExp, ReviewStatus])[] = [
  [/^已发布$/u, 'published'],
  [/^(?:审核中|待审核|待发布|已提交审核)$/u, 'reviewing'],
  [/^(?:审核未通过|未通过|已撤回|已下线|发布失败)$/u, 'rejected'],
]

interface ListedPost {
  status: ReviewStatus
  title: HTMLElement
  row: HTMLElement
}

export function resultStatus(request: ResultRequest): BaijiahaoCommands['result-status']['answer'] {
  const refused = refuseResult(BAIJIAHAO_GUARD, request)
  if (refused) return refused
  const page = shownPage()
  if (page === 'success') return { ready: true, status: 'reviewing' }
  const post = page === 'list' ? findListedPost(request) : { ready: false as const }
  return 'status' in post ? { ready: true, status: post.status } : post
}

export function resultTargetOf(request: ResultRequest): ResultTarget {
  const refused = refuseResult(BAIJIAHAO_GUARD, request)
  if (refused) return refused
  const page = shownPage()
  if (page === 'list') return offerListedPost(request)
  if (page === 'success') {
    const way = offerWayToList(request)
    if (way.ready || way.reason !== 'missing') return way
  }
  return offerArticleLink(
    publicBaijiahaoUrl,
    (link, url) => resultTarget(wholeBox(link), 'result', url),
    // A success page is an answer also where it was loaded after the click.
    pageBeforeClick() ?? (page && blankPage(request.title)),
  )
}

function shownPage(): 'success' | 'list' | undefined {
  const { titles, bodies } = BAIJIAHAO_DRAFT.fields()
  // The list has a field for searching titles.
  const atList = isList(location)
  if (bodies.length > 0 || (titles.length > 0 && !atList)) return undefined
  const texts = allVisible(document, 'h1,h2,h3,p,div,span', OF_PLATFORM).map(wordsOf)
  if (texts.some((text) => SUBMITTED.test(text))) return 'success'
  return atList ? 'list' : undefined
}

function isList({ origin, pathname }: { origin: string; pathname: string }): boolean {
  return origin + pathname.replace(/\/$/u, '') === BAIJIAHAO_LIST
}

function offerWayToList(request: ResultRequest): ResultTarget {
  const controls = labelled(allVisible(document, `a,${BUTTONS}`, OF_PLATFORM), '查看发布状态')
  const [control, another] = controls.filter(
    (found) => !(found instanceof HTMLAnchorElement) || isList(found),
  )
  if (!control || another) return refusal(control ? 'ambiguous' : 'missing')
  return offer(request, control, 'result-management')
}

function offerListedPost(request: ResultRequest): ResultTarget {
  const post = findListedPost(request)
  if (!('status' in post)) return post
  if (post.status !== 'published') return refusal(post.status)
  const link = post.title.closest('a')
  const url = link && post.row.contains(link) && publicBaijiahaoUrl(secureArticleLink(link.href))
  if (!url) return refusal('result-link')
  link.href = url
  return offer(request, link, 'result', url)
}

function offer({ expectedStep }: ResultRequest, control: Element, step: string, url?: string) {
  if (expectedStep && expectedStep !== step) return refusal('stage')
  return resultTarget(isDisabled(control) ? undefined : wholeBox(control), step, url)
}

function findListedPost({ title: wanted, submittedAt }: ResultRequest): ListedPost | Refusal {
  if (submittedAt === undefined || !Number.isFinite(submittedAt)) return refusal('submission-time')
  const titles = textLeaves(
    allVisible(document, 'a,span,h1,h2,h3,div', OF_PLATFORM),
    (text) => text === canonicalText(wanted),
  )
  const [post, another] = titles.flatMap((title) => readRow(title, submittedAt) ?? [])
  if (post) return another ? refusal('ambiguous') : post
  return refusal(titles.length > 0 ? 'row-unconfirmed' : 'missing')
}

function readRow(title: HTMLElement, submittedAt: number): ListedPost | undefined {
  for (const row of ancestorsOf(title, 6)) {
    const [stamp, otherStamp] = stampsIn(wordsOf(row))
    const [status, otherStatus] = statusesIn(row)
    // The walk has left the post's own row.
    if (wordsOf(row).length > 1500 || otherStamp || otherStatus) return undefined
    if (stamp && status)
      return isOfSubmission(stamp, submittedAt) ? { status, title, row } : undefined
  }
  return undefined
}

function statusesIn(row: HTMLElement): ReviewStatus[] {
  return textLeaves(allVisible(row, 'span,div,p', OF_PLATFORM), Boolean).flatMap(
    (leaf) => BADGES.find(([words]) => words.test(wordsOf(leaf)))?.[1] ?? [],
  )
}
