import { parseResultState } from '../reads/page-state.ts'
import type { ResultQuery, ResultState } from '../window-contract.ts'
import type { Advisor } from './advisor.ts'

/** A list may take this long to show a new post. */
const LISTING_MS = 32_000
/** Which of the reads after that time are put to the service. */
const CONSULTED_MISSES = [1, 8]

const WALL_STATES = new Map<unknown, ResultState['state']>([
  ['login-required', 'login'],
  ['verification-required', 'verification'],
])

/** Finds an article in a list in which the observer keeps missing it. */
export class ResultFallback {
  private readonly advisor: Advisor
  private notFoundMisses = 0
  private notFoundSince: number | undefined

  constructor(advisor: Advisor) {
    this.advisor = advisor
  }

  async afterRead(query: ResultQuery, { state }: ResultState): Promise<ResultState | undefined> {
    if (state !== 'not-found') {
      this.notFoundMisses = 0
      this.notFoundSince = undefined
      if (state === 'pending-review' || state === 'published-record') {
        this.advisor.session.flushVerifiedGraduations({ verifiedBy: state })
      }
      return undefined
    }
    // Whoever names no article looks for something else.
    if (!query.title) return undefined
    this.notFoundSince ??= Date.now()
    if (Date.now() - this.notFoundSince < LISTING_MS) return undefined
    this.notFoundMisses += 1
    return CONSULTED_MISSES.includes(this.notFoundMisses) ? this.classify(query) : undefined
  }

  private async classify({ title, now }: ResultQuery): Promise<ResultState | undefined> {
    const { advisor } = this
    const document = advisor.window.controlled.document()
    const consulted = await advisor.consult('classify-result', { expectedTitle: title })
    if (!consulted) return undefined
    const { verdict, hardWallKind, resultState, nodeId, timestampNodeId, urlNodeId } =
      consulted.decision
    if (verdict === 'hard-wall') {
      return { recheckVersion: 1, state: WALL_STATES.get(hardWallKind) ?? 'account-action' }
    }
    if (verdict !== 'classify' || !resultState) return undefined

    const claim = { nodeId, timestampNodeId, urlNodeId, resultState, expectedTitle: title, now }
    const verified = parseResultState(await advisor.inPage('classify', claim))
    if (!document.isCurrent() || !verified?.titleMatched) return undefined
    const { state, submittedAt } = verified
    this.notFoundMisses = 0
    advisor.session.flushVerifiedGraduations({ verifiedBy: state })
    consulted.reportImmediateVerifiedSuccess({ verifiedState: state, submittedAt })
    return verified
  }
}
