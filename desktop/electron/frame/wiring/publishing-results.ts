import { receiptCheckpoints } from '../../publishing/checkpoints/receipt-checkpoints.ts'
import type { PublishingJournal } from '../../publishing/journal/publishing-journal.ts'
import type { PublishingManager } from '../../publishing/manager/publishing-manager.ts'
import { PublishingReceiptFollowups } from '../../publishing/results/followups/receipt-followups.ts'
import type { ResultSources } from '../../publishing/results/result-source.ts'
import { resultRules } from '../../publishing/results/result-rules.ts'
import {
  createRecheckPorts,
  type RecheckPortsOptions,
} from '../../publishing/results/scheduled/recheck-ports.ts'
import { PublishingRecheckRunner } from '../../publishing/results/scheduled/recheck-runner.ts'
import { PLATFORMS } from '../platforms.ts'

const RESULT_RECHECK_PLATFORMS: ResultSources = Object.freeze(
  Object.fromEntries(PLATFORMS.map(({ platformKey, recheck }) => [platformKey, recheck])),
)

export const RESULT_RULES = resultRules(
  RESULT_RECHECK_PLATFORMS,
  receiptCheckpoints(PLATFORMS.flatMap(({ checkpoints }) => checkpoints ?? [])),
)

export interface ResultVerifierOptions extends Pick<
  RecheckPortsOptions,
  'packStore' | 'onDiagnostic'
> {
  manager: PublishingManager
  journal: PublishingJournal
  startAllowed: () => boolean
}

/** Adds what looks after posts for as long as a user is signed in: the open ones and the published. */
export function addResultVerifiers(options: ResultVerifierOptions): void {
  const { manager } = options
  const ports = createRecheckPorts({ ...options, table: RESULT_RECHECK_PLATFORMS })
  manager.addVerifier(new PublishingReceiptFollowups({ ...options, results: RESULT_RULES }))
  manager.addVerifier(new PublishingRecheckRunner({ manager, ...ports }))
}
