import { useRef, useState } from 'react'
import type { AccountGroup, PlanOperation, PlanView } from '#bridge/publishing-plans.ts'
import { withDeadline } from '../../../domain/time/deadline.ts'
import { useAction } from '../../../ui/hooks/use-action.ts'
import { LOOK_LIMIT_MS } from '../../../ui/hooks/use-polling.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { useAccountUpdate } from '../controls/use-account-update.ts'
import { callPlanning, PLANNING_POLL_MS } from './planning.ts'

/** Without a group or plan it makes a new one. */
type OpenForm =
  | { kind: 'group'; group?: AccountGroup }
  | { kind: 'plan'; plan?: PlanView }
  | { kind: 'reschedule' | 'review'; plan: PlanView }

export type Planning = ReturnType<typeof usePlanning>

/** This computer's groups and plans, the one open form, and one change of them at a time. */
export function usePlanning() {
  const [form, setForm] = useState<OpenForm>()
  /** The host is asked one thing at a time, but an answer that got lost doesn't hold up the rest. */
  const asked = useRef<Promise<unknown>>(Promise.resolve())
  const inTurn = <T>(ask: () => Promise<T>) => {
    const reply = asked.current.then(ask)
    asked.current = withDeadline(LOOK_LIMIT_MS, () => reply).catch(() => {})
    return reply
  }
  const list = () => withDeadline(LOOK_LIMIT_MS, () => callPlanning({ action: 'list' }))
  const planning = useResource('planning', () => inTurn(list), {
    failure: '暂时无法读取本机计划',
    poll: { everyMs: PLANNING_POLL_MS },
  })
  const action = useAction([planning])

  const open = (next?: OpenForm) => {
    action.dismiss()
    setForm(next)
  }
  // An open form stays: another account has a page of its own.
  useAccountUpdate(planning.reload)

  const change = (request: PlanOperation) =>
    void action.run('更改本机计划未完成', async (step) => {
      try {
        planning.replace(await step(() => inTurn(() => callPlanning(request))))
        setForm(undefined)
      } catch (error) {
        // The host may have refused only after pausing the plan, or because it has changed.
        planning.reload()
        throw error
      }
    })

  return {
    snapshot: planning.data,
    loadError: planning.error,
    message: action.message,
    dismiss: action.dismiss,
    busy: action.busy,
    /** No new change: one runs, or what is shown may no longer hold. */
    locked: action.busy || action.locked,
    form,
    open,
    change,
  }
}
