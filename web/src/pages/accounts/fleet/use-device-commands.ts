import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import { readDeviceCommand } from '../../../contracts/accounts/client-monitoring.ts'
import { withDeadline } from '../../../domain/time/deadline.ts'
import { newRequestId } from '../../../domain/request-id.ts'
import { useConfirm } from '../../../ui/dialogs/ConfirmDialog.tsx'
import { useAction, type Touched } from '../../../ui/hooks/use-action.ts'
import {
  COMMAND_QUESTIONS,
  DEVICE_COMMAND_LABELS,
  describeCommandReceipt,
  type DeviceCommandKind,
} from './command-texts.ts'

const COMMAND_LIMIT_MS = 45_000

export type DeviceCommands = ReturnType<typeof useDeviceCommands>

/** One command at a time for the whole fleet. None is ever sent again: its receipt tells its fate. */
export function useDeviceCommands(webUserId: string, fleet: Touched) {
  const { run, busy, locked, message } = useAction([fleet])
  const { confirm, dialog } = useConfirm()
  /** The task to recheck, by device. */
  const [chosenTasks, setChosenTasks] = useState<Readonly<Record<string, string>>>({})

  const send = async (deviceId: string, kind: DeviceCommandKind, taskId?: string) => {
    const question = COMMAND_QUESTIONS[kind]
    // Asked before the action begins, so that a "no" leaves the last receipt standing.
    if (question && !(await confirm({ title: DEVICE_COMMAND_LABELS[kind], message: question })))
      return

    await run('请求未确认，请查看设备回执；不会离线重放命令。', async (step, signal) => {
      const request = { id: newRequestId(), kind, taskId }
      const post = (late: AbortSignal) =>
        ConsoleApi.desktopCommand(webUserId, deviceId, request, AbortSignal.any([signal, late]))
      try {
        const reply = await step(() => withDeadline(COMMAND_LIMIT_MS, post))
        return describeCommandReceipt(readDeviceCommand(reply))
      } finally {
        fleet.reload()
      }
    })
  }

  const chooseTask = (deviceId: string, taskId: string) =>
    setChosenTasks((last) => ({ ...last, [deviceId]: taskId }))

  return {
    send,
    /** A command runs, or its receipt hasn't been read yet. */
    locked: busy || locked,
    message,
    dialog,
    chosenTasks,
    chooseTask,
  }
}
