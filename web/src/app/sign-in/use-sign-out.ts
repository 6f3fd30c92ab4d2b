import { useNavigate } from 'react-router'
import { landingRoute } from '../../contracts/accounts/user-record.ts'
import {
  clearSession,
  dropOperatorSession,
  readOperatorSession,
  restoreOperatorSession,
} from '../../session/session-store.ts'
import { endImpersonation } from './end-impersonation.ts'
import { TOUCHES_NOTHING, useAction } from '../../ui/hooks/use-action.ts'

const EXIT_FAILURE = '尚未确认退出身份切换，请检查网络后重试。'

/** The two ways out of an account: back to the operator who acts as it, or out of the console. */
export function useSignOut() {
  const navigate = useNavigate()
  const { busy, error, run } = useAction(TOUCHES_NOTHING)

  const leaveConsole = () => {
    dropOperatorSession()
    clearSession()
    void navigate('/login')
  }

  const exitImpersonation = (andThen: () => void) =>
    run(EXIT_FAILURE, async (step) => {
      const ended = await step(endImpersonation)
      if (!ended) throw new Error(EXIT_FAILURE)
      andThen()
    })

  return {
    /** Whether the exit of an impersonation runs. */
    exiting: busy,
    exitError: error,
    returnToOperator: () =>
      exitImpersonation(() => {
        const operator = restoreOperatorSession()
        // A full load, so that nothing of the acting account's pages stays.
        if (operator) location.assign(landingRoute(operator.role))
      }),
    signOut: () => (readOperatorSession() ? exitImpersonation(leaveConsole) : leaveConsole()),
  }
}
