import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import { parseQuestionList } from '../../../contracts/brand/keywords.ts'
import type { CommandTemplate } from '../../../contracts/content/command-template.ts'
import { parseAlbumCategories } from '../../../contracts/media/album-category.ts'
import { currentOwner } from '../../../session/owner.ts'
import { useConfirm } from '../../../ui/dialogs/ConfirmDialog.tsx'
import { useAction } from '../../../ui/hooks/use-action.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { useStoredDraft } from '../../../ui/hooks/use-stored-draft.ts'
import {
  EMPTY_DRAFT,
  readCommandDraft,
  type CommandDraft,
  type CommandForm,
} from './command-draft.ts'

export const COMMAND_FAILURE = '操作未完成，请重试'

export type CommandWorkspace = ReturnType<typeof useCommandWorkspace>
export type CommandOptions = Awaited<ReturnType<typeof loadOptions>>

/** What list, editor and seed section share: one draft, one action at a time, one message. */
export function useCommandWorkspace() {
  const { draft, latest, update, unsaved } = useStoredDraft(
    `vyr-command-draft:v1:${currentOwner().userId}`,
    readCommandDraft,
  )
  const list = useResource('commands', () => ConsoleApi.commandTemplates())
  const options = useResource('command-options', loadOptions)
  const action = useAction([list])
  const { confirm, dialog } = useConfirm()
  /** The service's copy, after it refused a save that was made on an older one. */
  const [conflict, setConflict] = useState<CommandTemplate>()

  /** Puts another draft in the place of this one. */
  const replace = (next: CommandDraft) => {
    update(() => next)
    setConflict(undefined)
  }
  const reload = () => {
    list.reload()
    options.reload()
  }

  /** Opens the editor on a prepared form and says whether it did: it never replaces a draft. */
  const startFrom = async (form: CommandForm, optimizationPlanId?: string) => {
    let started = false
    await action.run(COMMAND_FAILURE, async () => {
      if (latest().open || latest().operation) return ''
      replace({ ...EMPTY_DRAFT, open: true, form, optimizationPlanId })
      started = true
      return '已带入监控问题，请选择真实知识与相册后继续。'
    })
    return started
  }

  return {
    draft,
    startFrom,
    latest,
    update,
    replace,
    unsaved,
    list,
    options,
    reload,
    action,
    confirm,
    dialog,
    conflict,
    setConflict,
    locked: action.busy || draft.operation !== null,
    change: (fields: Partial<CommandForm>) =>
      update((last) => ({ ...last, form: { ...last.form, ...fields } })),
    /** `replace` as an action: it is ignored while another runs or a request is unsettled. */
    turnTo: (next: CommandDraft, message = '') =>
      void action.run(COMMAND_FAILURE, async () => {
        if (latest().operation) return ''
        replace(next)
        return message
      }),
  }
}

async function loadOptions() {
  const [questions, knowledge, albums] = await Promise.all([
    ConsoleApi.questions().then(parseQuestionList),
    ConsoleApi.knowledgeOptions(),
    ConsoleApi.albumCategories().then(parseAlbumCategories),
  ])
  return { questions, knowledge, albums }
}
