import type { AttemptMode } from '../../../api/attempt.ts'
import { ConsoleApi } from '../../../api/index.ts'
import { isRefusedWith } from '../../../api/replies.ts'
import { ApiError } from '../../../api/request.ts'
import type { PromptResult } from '../../../contracts/content/command-prompt.ts'
import { ensure } from '../../../contracts/readers.ts'
import { newRequestId } from '../../../domain/request-id.ts'
import { runPaidAttempt } from '../../../features/prices/paid-attempt.ts'
import type { Step } from '../../../session/session-scope.ts'
import {
  checkedFields,
  checkedSave,
  EMPTY_DRAFT,
  staleQuestionIds,
  type CommandOperation,
  type PromptAttempt,
  type SaveAttempt,
} from './command-draft.ts'
import { COMMAND_FAILURE, type CommandWorkspace } from './use-command-workspace.ts'

const NO_CONNECTION = '网络连接中断，请检查网络后恢复结果或重试保存'

/** Has the text written, at `price`, while there is none or a new one is wanted. Otherwise saves. */
export function submitCommand(
  workspace: CommandWorkspace,
  price: number,
  regenerate = false,
): void {
  const { action, latest, options } = workspace
  if (latest().operation) return
  void action.run(COMMAND_FAILURE, async (step) => {
    const draft = latest()
    const fields = checkedFields(draft.form)
    ensure(
      !options.data || staleQuestionIds(draft.form, options.data.questions).length === 0,
      '所选提问词已清理，请移除失效选择并重新选词',
    )
    const key = newRequestId()
    return regenerate || draft.form.promptText === ''
      ? generate(
          step,
          workspace,
          { kind: 'generate', key, body: { ...fields, expectedCost: price } },
          'send',
        )
      : save(step, workspace, { kind: 'save', key, id: draft.editId, body: checkedSave(draft) })
  })
}

/** Takes up the request that was left unsettled. */
export function resumeCommand(workspace: CommandWorkspace): void {
  const { operation } = workspace.latest()
  if (!operation) return
  void workspace.action.run(COMMAND_FAILURE, (step) =>
    operation.kind === 'save'
      ? save(step, workspace, operation)
      : generate(step, workspace, operation, 'recover'),
  )
}

async function generate(
  step: Step,
  workspace: CommandWorkspace,
  attempt: PromptAttempt,
  mode: AttemptMode,
) {
  const result = await runPaidAttempt<PromptAttempt, PromptResult | 'pending'>(
    step,
    attempt,
    mode,
    {
      ...keptInDraft(workspace),
      send: ({ body, key }) => ConsoleApi.generatePrompt(body, key),
      read: ({ key }) => readPrompt(key),
      isPending: ({ key }, state) => {
        if (state === 'pending') return true
        ensure(state.requestId === key, '响应不属于当前生成请求，请恢复结果')
        return false
      },
    },
  )
  ensure(result !== 'pending', '仍在生成中，稍后点击“恢复结果”查看进度')
  workspace.change({ promptText: result.prompt })
  return `指令已生成，消耗 ${result.cost} 算力。可编辑正文后保存，保存不另收费。`
}

async function readPrompt(key: string): Promise<PromptResult | 'pending'> {
  const state = await ConsoleApi.commandPromptRequest(key)
  // A failure on record is as final as a refusal of the request itself.
  if (state.status === 'failed')
    throw new ApiError(400, state.error, { code: state.code, terminal: true })
  return state.status === 'pending' ? 'pending' : state.result
}

async function save(step: Step, workspace: CommandWorkspace, attempt: SaveAttempt) {
  const { id, body, key } = attempt
  try {
    await runPaidAttempt(step, attempt, 'send', {
      ...keptInDraft(workspace),
      send: () =>
        id ? ConsoleApi.updateTemplate(id, body, key) : ConsoleApi.createTemplate(body, key),
      isPending: () => false,
    })
  } catch (error) {
    if (id && isRefusedWith(error, 'COMMAND_CHANGED')) {
      workspace.setConflict(await step(() => ConsoleApi.getTemplate(id)))
    }
    throw error
  }
  workspace.replace(EMPTY_DRAFT)
  workspace.reload()
  return '指令已保存'
}

function keptInDraft({ update }: CommandWorkspace) {
  return {
    keep: (operation?: CommandOperation) =>
      update((last) => ({ ...last, operation: operation ?? null })),
    networkText: NO_CONNECTION,
  }
}
