import { membersOf } from '../../core/foreign-data.ts'
import type { HttpFetch } from '../../core/http.ts'
import { discardBody, readJson } from '../../core/response-body.ts'
import { deadline } from '../../core/timers.ts'
import type { LinkedLogin } from '../../link/connection-info.ts'

const TIMEOUT_MS = 12_000
const USER_LIMIT_BYTES = 256 * 1024

export interface LoginConfirmation {
  apiBase: string
  fetch: HttpFetch
  /** Whether the window is still under the service's command for this login. */
  isCurrent: () => boolean
}

/** Asks the service once more whose login it is, before a step that can't be taken back. */
export async function confirmLogin(
  { ownerId, token }: LinkedLogin,
  { apiBase, fetch, isCurrent }: LoginConfirmation,
): Promise<void> {
  const confirmed = isCurrent() && (await ownerOf(token, apiBase, fetch)) === ownerId && isCurrent()
  if (!confirmed) throw new Error('session-ended')
}

async function ownerOf(token: string, apiBase: string, fetch: HttpFetch): Promise<unknown> {
  try {
    const response = await fetch(`${apiBase}/api/auth/me`, {
      headers: { Authorization: `Bearer ${token}`, 'X-VYR-Client': 'desktop' },
      redirect: 'error',
      signal: deadline(TIMEOUT_MS),
    })
    if (!response.ok) {
      await discardBody(response)
      return undefined
    }
    const user = await readJson(response, USER_LIMIT_BYTES)
    return membersOf(user).id
  } catch {
    return undefined
  }
}
