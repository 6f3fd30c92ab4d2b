import type { PlatformKey } from '#bridge/platforms.ts'
import type { PublishingStage } from '#bridge/publishing-snapshot.ts'
import type { ExecutionContext, RuntimeContext, TaskPageScripts } from '../adapter-contract.ts'
import { loginContext } from '../publishing-context.ts'
import { publishError } from '../publishing-error.ts'
import { builtinPageScripts, type PublishingScripts } from '../scripts/page-scripts.ts'
import { diagnose } from './failure-diagnostics.ts'
import type { HeldTask } from './held-task.ts'
import type { ManagerCore } from './manager-core.ts'
import type { TaskOperation } from './task-operation.ts'

/** The first scripts of Sohu's that can choose a declaration other than the one for AI. */
const SOHU_DECLARATION_CONTRACT = 4

export async function latestPageScripts(
  { options }: ManagerCore,
  platformKey: PlatformKey,
): Promise<PublishingScripts> {
  return options.packStore.resolveForTask(platformKey)
}

/** Exactly the scripts that the attempt was bound to at its review. */
export async function taskPageScripts(
  held: HeldTask,
  platformStage: PublishingStage = 'opening',
): Promise<PublishingScripts> {
  try {
    return await restoreScripts(held)
  } catch {
    const failure = publishError(
      'PUBLISHING_SCRIPTS_UNAVAILABLE',
      '本次任务的脚本版本无法验证，请先人工核对平台结果',
    )
    diagnose(held, failure, 'execution', platformStage)
    throw failure
  }
}

export function withRuntimeContext(
  scripts: PublishingScripts,
  { accountId, ...runtimeContext }: RuntimeContext & { accountId: string },
): TaskPageScripts {
  return Object.freeze({ ...scripts, accountId, runtimeContext: Object.freeze(runtimeContext) })
}

/** Lets a window be captured for as long as the login lasts, also after its job of the queue. */
export function sceneRegistration(
  held: HeldTask,
  operation: TaskOperation,
): ExecutionContext['registerScene'] {
  const { core, context, claim } = held
  const { ownerId, scopeId, parentScopeId } = context
  const { assertCurrent } = loginContext(context)
  const describe = () => ({
    taskId: held.record.taskId,
    platformKey: claim.task.platformKey,
    attempt: claim.attempt,
    phase: held.record.phase,
    platformStage: operation.stage,
  })
  const owner = { ownerId, scopeId, parentScopeId, assertCurrent, describe }
  return (capture) => core.options.scenes.register(owner, capture)
}

/** How a window asks the service for help with finding a control. */
export function assistanceAccess({
  core,
  context,
}: HeldTask): Pick<ExecutionContext, 'aiAssistRequest' | 'onAiAssistTelemetry'> {
  return {
    aiAssistRequest: (body) =>
      loginContext(context).request('/desktop/ai-assist', { method: 'POST', body }),
    onAiAssistTelemetry: (event) => core.tell({ ...event, ownerId: context.ownerId }),
  }
}

async function restoreScripts({ core, record, claim }: HeldTask): Promise<PublishingScripts> {
  const { platformKey, sohuDeclaration = 'ai' } = claim.task
  const binding = record.pageScriptBinding
  if (!binding) return builtinPageScripts(platformKey)
  const isTooOld = sohuDeclaration !== 'ai' && binding.contract < SOHU_DECLARATION_CONTRACT
  if (binding.platformKey !== platformKey || isTooOld) throw new Error('these are other scripts')
  return core.options.packStore.restore(binding)
}
