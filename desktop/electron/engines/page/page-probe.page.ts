import type { MonitorRuntime, PageState } from '../page-contract.ts'
import { probePage } from './controls/page-state.ts'
import { currentDialect } from './current-dialect.ts'

/** Tells whether the page is signed in, usable or walled off. Never acts on a login or a challenge. */
export default function pageProbe(runtime: MonitorRuntime): Promise<PageState> {
  return probePage(runtime, currentDialect())
}
