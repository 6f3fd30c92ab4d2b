import { afterEach } from 'vitest'
import type { EngineKey } from '#bridge/platforms.ts'
import { BUILTIN_MONITOR_RUNTIME } from '../scripts/builtin-runtime.ts'
import { currentDialect } from './current-dialect.ts'

const ownAddress = location.href

afterEach(() => {
  document.body.replaceChildren()
  history.replaceState(null, '', ownAddress)
})

/** Shows a saved page, and answers what the page functions would get on that engine's host. */
export function showPage(engine: EngineKey, html: string, readyMs = 0) {
  document.body.innerHTML = html
  const builtin = BUILTIN_MONITOR_RUNTIME[engine]
  const runtime = { ...builtin, timing: { ...builtin.timing, readyMs } }
  return [runtime, currentDialect(new URL(runtime.url).hostname)] as const
}
