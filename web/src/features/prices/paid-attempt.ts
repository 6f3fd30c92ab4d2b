import { runAttempt, type Attempt, type AttemptMode, type AttemptRules } from '../../api/attempt.ts'
import { isNetworkFailure } from '../../api/replies.ts'
import { ApiError } from '../../api/request.ts'
import type { Step } from '../../session/session-scope.ts'
import { refreshSessionUser } from '../account/session-refresh.ts'
import { handlePriceChangedCode } from './credit-costs.ts'

interface PaidAttemptRules<A, S> extends AttemptRules<A, S> {
  /** What the user reads when no answer came. */
  networkText?: string
}

/**
 * `runAttempt` for a request that carries a price of the cost table. The balance is read again when
 * credits may have moved. A changed price reloads the table; nothing is sent at the new price until
 * the user, who now sees it, asks again.
 */
export async function runPaidAttempt<A extends Attempt, S>(
  step: Step,
  attempt: A,
  mode: AttemptMode,
  { networkText, ...rules }: PaidAttemptRules<A, S>,
): Promise<S> {
  try {
    const state = await runAttempt(step, attempt, mode, rules)
    if (mode !== 'read' || !rules.isPending(attempt, state)) void refreshSessionUser()
    return state
  } catch (error) {
    if (error instanceof ApiError) {
      handlePriceChangedCode(error.details.code)
      void refreshSessionUser()
    }
    throw networkText && isNetworkFailure(error) ? new Error(networkText, { cause: error }) : error
  }
}
