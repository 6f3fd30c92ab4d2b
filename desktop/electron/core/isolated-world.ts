import type { WebContents } from 'electron'
import { within } from './time-limit.ts'

/** The one world in which the host's scripts run in outside pages and leave their marks. */
export const ISOLATED_WORLD = 1001

export type IsolatedPage = Pick<WebContents, 'executeJavaScriptInIsolatedWorld'>

/** What a page function answers out of the site's reach; undefined when it fails or is late. */
export async function callIsolated(
  page: IsolatedPage,
  pageFunction: string,
  input: unknown,
  { limitMs, signal }: { limitMs: number; signal: AbortSignal },
): Promise<unknown> {
  try {
    signal.throwIfAborted()
    const code = `(${pageFunction})(${JSON.stringify(input)})`
    const answer = page.executeJavaScriptInIsolatedWorld(ISOLATED_WORLD, [{ code }])
    return await within(limitMs, signal, answer)
  } catch {
    return undefined
  }
}
