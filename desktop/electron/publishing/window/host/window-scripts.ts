import { isWhole } from '#bridge/shapes.ts'
import { isPageFunction } from '../../../packs/page-pack-codec.ts'
import runtimeStateText from '../../observer/page/runtime-state.page.ts?page'
import { functionSlotsOf, isolatedCommandsOf } from '../../scripts/page-function-slots.ts'
import {
  acceptsBoundPageContract,
  builtinPageScripts,
  PUBLISHING_PAGE_CONTRACTS,
  type PublishingScripts,
} from '../../scripts/page-scripts.ts'
import { taskPublishingWorkflow } from '../../scripts/publishing-workflow.ts'
import type { PageFunction } from '../commands/command-scripts.ts'
import type { PublishingWindowDefinition } from '../window-contract.ts'

export const MAX_LOAD_TIMEOUT_MS = 120_000

/** What a window runs: its definition's own functions, as far as the task's pack doesn't replace them. */
export interface WindowScripts {
  /** The task's scripts, or the built-in ones where those were refused. */
  accepted: PublishingScripts
  command: PageFunction
  runtimeState: PageFunction
  readPageData: PageFunction | undefined
  isolated: ReadonlyMap<string, PageFunction>
  loadTimeoutMs: number
}

export function selectWindowScripts(
  definition: PublishingWindowDefinition,
  offered: PublishingScripts | undefined,
): WindowScripts {
  const { platformKey, commandFunction, pageCommandSlot, readPageData, loadTimeoutMs } = definition
  const accepted = offered && fits(definition, offered) ? offered : builtinPageScripts(platformKey)
  const { functions } = accepted
  const readsModel = readPageData && functionSlotsOf(platformKey).includes('readPageData')
  return {
    accepted,
    command: pageCommandSlot === false ? commandFunction : (functions.command ?? commandFunction),
    runtimeState: functions.runtimeState ?? runtimeStateText,
    readPageData: readsModel ? (functions.readPageData ?? readPageData) : undefined,
    isolated: selectIsolated(definition, accepted),
    loadTimeoutMs: isWhole(loadTimeoutMs, 1, MAX_LOAD_TIMEOUT_MS)
      ? loadTimeoutMs
      : Math.min(
          MAX_LOAD_TIMEOUT_MS,
          taskPublishingWorkflow(platformKey, accepted).waits.editorReady,
        ),
  }
}

function fits({ platformKey }: PublishingWindowDefinition, scripts: PublishingScripts): boolean {
  if (scripts.platformKey !== platformKey) return false
  return scripts.source === 'pack'
    ? acceptsBoundPageContract(platformKey, scripts.contract)
    : scripts.contract === PUBLISHING_PAGE_CONTRACTS[platformKey]
}

/** A pack can replace the function behind a name, but bring no name of its own. */
function selectIsolated(
  { platformKey, isolatedCommands }: PublishingWindowDefinition,
  { functions }: PublishingScripts,
): Map<string, PageFunction> {
  const isolated = new Map<string, PageFunction>()
  for (const name of isolatedCommandsOf(platformKey)) {
    const own = isolatedCommands?.[name]
    if (own === undefined) continue
    const replacement = functions.isolated?.[name]
    if (replacement === undefined) isolated.set(name, own)
    else if (isPageFunction(replacement)) isolated.set(name, replacement)
  }
  return isolated
}
