import { useState } from 'react'
import { runAttempt } from '../../../api/attempt.ts'
import { isDefiniteRefusal } from '../../../api/write-outcome.ts'
import { ConsoleApi } from '../../../api/index.ts'
import { isRefusedWith } from '../../../api/replies.ts'
import {
  defaultWebsiteTaskForm,
  normalizeWebsiteTask,
  parseWebsiteTasks,
  type WebsiteTask,
  type WebsiteTaskForm,
} from '../../../contracts/website/article-task.ts'
import { newRequestId } from '../../../domain/request-id.ts'
import { refreshSessionUser } from '../../../features/account/session-refresh.ts'
import { NOT_SAID, useAction } from '../../../ui/hooks/use-action.ts'
import { useTickedResource } from '../shell/panel.ts'
import { useWebsiteTaskOptions } from './task-options.ts'
import {
  readTaskWrite,
  sendTaskWrite,
  storeTaskWrite,
  type PendingTaskWrite,
} from './task-write.ts'

/** The open dialog. A new task has neither id nor version. */
export interface TaskEdit {
  id: string
  version: string
  form: WebsiteTaskForm
}

const POLL_MS = 30_000

/** After these, what the user saw is out of date. */
const OUTDATED_CODES = [
  'SCHEDULE_PRICE_CHANGED',
  'SCHEDULE_PRICE_CONFIRMATION_REQUIRED',
  'SCHEDULE_PRICE_UNAVAILABLE',
  'WEBSITE_TASK_CONFLICT',
]

/** The scheduled tasks and every write of them. An unconfirmed write admits only its own retry. */
export function useWebsiteTasks(tick: number) {
  const action = useAction(NOT_SAID)
  const [reloads, setReloads] = useState(0)
  const [pending, setPending] = useState(readTaskWrite)
  const [edit, setEdit] = useState(() => editOf(pending))
  // Both are the task as it was when the question opened: its version is what the user confirms.
  const [deleting, setDeleting] = useState<WebsiteTask>()
  const [enabling, setEnabling] = useState<WebsiteTask>()
  const options = useWebsiteTaskOptions(tick + reloads)
  const tasks = useTickedResource('website-tasks', tick + reloads, loadTasks, {
    failure: '任务读取失败',
    poll: { everyMs: POLL_MS },
  })
  const reload = () => setReloads((count) => count + 1)

  /** A kept write is always sent in place of a new one. */
  const send = (compose?: (key: string) => PendingTaskWrite) =>
    void action.run('操作结果尚未确认，请重试原请求', async (step) => {
      const write = pending ?? compose?.(newRequestId())
      if (!write) return undefined
      try {
        await runAttempt(step, write, 'send', {
          keep: (open) => {
            storeTaskWrite(open)
            setPending(open)
          },
          send: sendTaskWrite,
          isPending: () => false,
          isRefusal: (error) => isDefiniteRefusal(error, ['IDEMPOTENCY_CONFLICT']),
        })
      } catch (error) {
        if (isRefusedWith(error, ...OUTDATED_CODES)) {
          setEnabling(undefined)
          reload()
        }
        throw error
      }
      setEdit(undefined)
      setDeleting(undefined)
      setEnabling(undefined)
      reload()
      return write.kind === 'delete' ? '任务已删除，已生成的企业动态仍然保留' : '任务已保存'
    })

  return {
    tasks,
    options,
    action,
    pending,
    edit,
    deleting,
    enabling,
    retry: () => send(),

    openDialog: (task?: WebsiteTask) => {
      const blank = defaultWebsiteTaskForm(options.data?.brand ?? '')
      const customConfig = { ...blank.customConfig, ...task?.customConfig }
      action.dismiss()
      setDeleting(undefined)
      reload()
      setEdit({
        id: task?.id ?? '',
        version: task?.version ?? '',
        form: { ...blank, ...task, customConfig },
      })
    },
    changeEdit: setEdit,
    closeDialog: () => {
      setEdit(undefined)
      action.dismiss()
    },
    submitDialog: ({ id, version, form }: TaskEdit) =>
      send((key) => {
        const expectedUnitCost = form.enabled ? options.data?.unitCost : undefined
        if (form.enabled && !expectedUnitCost) throw new Error('请先读取并确认当前单价')
        const expectedVersion = id ? version : undefined
        return {
          kind: 'save',
          id,
          key,
          body: { ...normalizeWebsiteTask(form), expectedVersion, expectedUnitCost },
        }
      }),

    askToEnable: (task: WebsiteTask | undefined) => {
      action.dismiss()
      setEnabling(task)
    },
    enable: ({ id, version }: WebsiteTask, expectedUnitCost: number) =>
      send((key) => ({ kind: 'toggle', id, version, key, enabled: true, expectedUnitCost })),
    disable: ({ id, version }: WebsiteTask) =>
      send((key) => ({ kind: 'toggle', id, version, key, enabled: false })),

    askToDelete: (task: WebsiteTask) => {
      action.dismiss()
      setDeleting(task)
    },
    cancelDeletion: () => setDeleting(undefined),
    remove: ({ id, version }: WebsiteTask) => send((key) => ({ kind: 'delete', id, version, key })),
  }
}

async function loadTasks(signal: AbortSignal): Promise<WebsiteTask[]> {
  const tasks = parseWebsiteTasks(await ConsoleApi.websiteTasks())
  // Runs of the tasks take credits.
  if (!signal.aborted) void refreshSessionUser()
  return tasks
}

function editOf(write: PendingTaskWrite | undefined): TaskEdit | undefined {
  if (write?.kind !== 'save') return undefined
  return { id: write.id, version: write.body.expectedVersion ?? '', form: write.body }
}
