import { ConsoleApi } from '../../../api/index.ts'
import { parseLoginReply, type LoginReply } from '../../../contracts/accounts/user-record.ts'
import type { Step } from '../../../session/session-scope.ts'
import {
  getSessionToken,
  getSessionUser,
  setSession,
  stashOperatorSession,
} from '../../../session/session-store.ts'

/**
 * Signs in as a managed account, and keeps the operator's session for the way back. The page is about
 * to be unmounted when this returns: its caller must navigate without waiting for anything else.
 */
export async function impersonate(
  step: Step,
  kind: 'agent' | 'partner' | 'user',
  accountId: string,
): Promise<LoginReply['user']> {
  const operatorToken = getSessionToken()
  const operator = getSessionUser()
  const { token, user } = readSession(await step(() => ConsoleApi.impersonate(kind, accountId)))
  if (operatorToken && operator) stashOperatorSession(operatorToken, operator)
  setSession(token, user)
  return user
}

/** Half a session must not take the place of the operator's. */
function readSession(reply: unknown): LoginReply {
  try {
    return parseLoginReply(reply)
  } catch (cause) {
    throw new Error('免密登录响应无效', { cause })
  }
}
