import { ConsoleApi } from '../../api/index.ts'
import { ApiError } from '../../api/request.ts'

/** False when the service may still hold the acting session. */
export async function endImpersonation(): Promise<boolean> {
  try {
    await ConsoleApi.endImpersonation()
    return true
  } catch (error) {
    // A session that the service no longer knows has ended too.
    return error instanceof ApiError && error.status === 401
  }
}
