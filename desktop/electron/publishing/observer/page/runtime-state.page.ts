import type {
  PageDomSnapshot,
  PageStructureDiagnostic,
  RecheckStateResult,
  RuntimeStateInput,
  RuntimeStateResult,
} from '../observer-contract.ts'
import { domSnapshot } from './diagnostics/dom-snapshot.ts'
import { structureDiagnostic } from './diagnostics/structure-diagnostic.ts'
import { findExternalState, hasAccountRequirement } from './external-states.ts'
import { findListRow } from './lists/list-row.ts'
import { observePage, type ObservedPage } from './observed-page.ts'
import type { PlatformReader } from './platform-reader.ts'
import { readerOf } from './platforms/platform-readers.ts'

const EXTERNAL_STATES = ['login', 'verification', 'admin-scan', 'account-action']

/**
 * Tells what a platform's page waits for and what it says about the article. It changes nothing,
 * sends no input and loads nothing, except that a recheck may be allowed to scroll the list.
 */
export default function publishingRuntimeState(
  _command: string,
  given?: RuntimeStateInput | null,
): RuntimeStateResult | RecheckStateResult | PageDomSnapshot | PageStructureDiagnostic {
  const input = given ?? {}
  if (input.recheck !== true) {
    if (input.snapshot === true) return domSnapshot(input)
    if (input.diagnostic === true) return structureDiagnostic()
  }
  const reader = readerOf(input.platformKey)
  const page = observePage(input, reader.creatorHost)
  const observed = observe(page, reader)
  return input.recheck === true ? recheck(page, reader, observed) : observed
}

function observe(page: ObservedPage, reader: PlatformReader): RuntimeStateResult {
  const rules = reader.rowRules?.(page) ?? {}
  const external = findExternalState(page, reader, rules.outranksRequirement)
  const found = external ?? reader.findRecord?.(page) ?? findListRow(page, rules)
  return found ?? { state: hasAccountRequirement(page) ? 'account-action' : 'normal' }
}

function recheck(
  page: ObservedPage,
  reader: PlatformReader,
  observed: RuntimeStateResult,
): RecheckStateResult {
  // A list is never read from under a challenge or a login: the person must hear of those.
  const waitsForPerson = EXTERNAL_STATES.includes(observed.state)
  const listed = waitsForPerson ? undefined : reader.recheck?.(page, observed)
  return { ...(listed ?? observed), recheckVersion: 1, ...reader.recheckVersions }
}
