import { oneOf } from '#bridge/shapes.ts'
import { needsPerson } from '../../observer/observer-contract.ts'
import type { ResultState } from '../../window/window-contract.ts'
import type { ListedWork, ManagementList } from '../result-source.ts'

/** Lists show minutes only, and the platform's clock isn't this computer's. */
const FENCE_TOLERANCE_MS = 120_000

const isRecordState = oneOf(['published-record', 'pending-review', 'review-rejected'])

/** What a list says of the sought post. */
export interface ListFinding {
  state: string
  /** A row has its title and a time that fits its task: no older post of the same name. */
  isDated: boolean
  /** The state is worth keeping and showing to the user. */
  isSignificant: boolean
}

export interface ListEvidence {
  page: ResultState
  work: ListedWork | undefined
  /** This is the list, and the back office's home has shown a draft of the title. */
  hasHomeDraft: boolean
  sinceMs: number
  /** An older refusal was the reason to try again. */
  retriedMs: number
  nowMs: number
}

export function judgeList(evidence: ListEvidence): ListFinding {
  const { page, work, hasHomeDraft, sinceMs, retriedMs, nowMs } = evidence
  const workDecides = work && (isRecordState(work.state) || work.state === 'ambiguous')
  let state: string = workDecides ? work.state : page.state
  // A card may look published, and its page open for its author, while nobody else can see the work.
  if (state === 'published-record' && work?.state === 'not-published') state = 'not-found'
  if (state === 'not-found' && hasHomeDraft && page.managementReady) state = 'draft'

  const submittedAt = work?.submittedAt ?? page.submittedAt ?? Number.NaN
  const isDated =
    (page.titleMatched === true || work?.titleMatched === true) &&
    submittedAt >= sinceMs - FENCE_TOLERANCE_MS &&
    submittedAt <= nowMs + FENCE_TOLERANCE_MS
  const isAnswered = submittedAt < retriedMs - FENCE_TOLERANCE_MS
  if (state === 'review-rejected' && (!isDated || isAnswered)) state = 'not-found'

  const isOwnDraft = hasHomeDraft || (page.titleMatched === true && page.draftList === true)
  const isSignificant =
    state === 'draft' ? isOwnDraft : needsPerson(state) || (isDated && isRecordState(state))
  return { state, isDated, isSignificant }
}

export function isManagementPage(list: ManagementList, address: string): boolean {
  if (!URL.canParse(address)) return false
  const page = new URL(address)
  const listed = new URL(list.url)
  if (page.origin !== listed.origin) return false
  return list.isAt?.(page) ?? barePath(page) === barePath(listed)
}

export function isHomePage({ homePath }: ManagementList, address: string): boolean {
  return URL.canParse(address) && new URL(address).pathname === homePath
}

function barePath({ pathname }: URL): string {
  return pathname.replace(/\/$/u, '')
}
