/** This article's row in the history of publications. */
import { DAY_MS, readBeijingTime } from '../../../core/beijing-time.ts'
import { ancestorsOf } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { allVisible, HANDOFF_NOTICE, isVisible } from '../../../page/visibility.ts'
import { SHOWN, wordsOf } from '../../kit/page/page-basics.ts'
import type { ReviewStatus } from '../../kit/staged/staged-commands.ts'

const OWN = { ...SHOWN, outside: `article,[contenteditable],textarea,${HANDOFF_NOTICE}` }
const MAX_DEPTH = 8
const MAX_ROW_TEXT = 2000
/** The history shows whole minutes, and by the platform's clock. */
const EARLIER_MS = 120_000
const LATER_MS = 60_000

const STAMPS = /(?:[今昨]天|(20\d\d)[-年](\d{1,2})[-月](\d{1,2})日?)(\d\d:\d\d(?::\d\d)?)/gu
const STATUSES = new Map<string, ReviewStatus>([
  ['已发表', 'published'],
  ['已发布', 'published'],
  ['审核中', 'reviewing'],
  ['待审核', 'reviewing'],
  ['审核未通过', 'rejected'],
  ['未通过', 'rejected'],
  ['发表失败', 'rejected'],
  ['已删除', 'rejected'],
  ['已撤回', 'rejected'],
])

export function titleElements(title: string): HTMLElement[] {
  const wanted = canonicalText(title)
  return leavesIn(document, 'a,span,h3,h4').filter((element) => wordsOf(element) === wanted)
}

/** The smallest element around the title with one status and one time, if that time is the run's. */
export function rowAround(
  title: Element,
  { submittedAt, now }: { submittedAt: number; now: number },
): { element: HTMLElement; status: ReviewStatus } | undefined {
  for (const element of ancestorsOf(title, MAX_DEPTH)) {
    const text = wordsOf(element)
    if (!isVisible(element, OWN) || text.length > MAX_ROW_TEXT) return undefined
    const [status, anotherStatus] = leavesIn(element, '*').flatMap(
      (leaf) => STATUSES.get(wordsOf(leaf)) ?? [],
    )
    const [stamp, anotherStamp] = text.matchAll(STAMPS)
    if (anotherStatus || anotherStamp) return undefined
    if (!status || !stamp) continue
    const at = instantOf(stamp, now)
    const isOurs = at !== undefined && at >= submittedAt - EARLIER_MS && at <= now + LATER_MS
    return isOurs ? { element, status } : undefined
  }
  return undefined
}

/** Those that don't merely wrap a child with the same text. */
function leavesIn(root: ParentNode, selector: string): HTMLElement[] {
  return allVisible(root, selector, OWN).filter((element) =>
    [...element.children].every((child) => wordsOf(child) !== wordsOf(element)),
  )
}

function instantOf([stamp, year, month = '', day = '', time]: RegExpMatchArray, now: number) {
  if (!year) {
    const at = readBeijingTime(stamp, now)
    // A page from before midnight still calls that day today.
    return at !== undefined && at > now + LATER_MS ? at - DAY_MS : at
  }
  return readBeijingTime(`${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}${time}`, now)
}
