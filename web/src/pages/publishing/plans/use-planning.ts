import { useRef, useState } from 'react'
import { CredentialVaultError } from '#bridge/credential-vault-error.ts'
import type { AccountGroup, PlanView, PlanOperation } from '#bridge/publishing-plans.ts'
import { withDeadline } from '../../../domain/time/deadline.ts'
import { NOT_SAID, useAction } from '../../../ui/hooks/use-action.ts'
import { LOOK_LIMIT_MS } from '../../../ui/hooks/use-polling.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { useAccountUpdate } from '../controls/use-account-update.ts'
import { callPlanning, PLANNING_POLL_MS } from './planning.ts'

const FAILURE = '暂时无法读取本机计划'

/** Without a group or plan it makes a new one. */
type OpenForm =
  | { kind: 'group'; group?: AccountGroup }
  | { kind: 'plan'; plan?: PlanView }
  | { kind: 'reschedule' | 'review'; plan: PlanView }

export type Planning = ReturnType<typeof usePlanning>

/** This computer's groups and plans, the one open form, and one change of them at a time. */
export function usePlanning() {
  const action = useAction(NOT_SAID)
  const [form, setForm] = useState<OpenForm>()
  /** Settles with the latest look: the host is asked one thing at a time. */
  const looking = useRef<Promise<unknown>>(Promise.resolve())
  const list = () => {
    const reply = withDeadline(LOOK_LIMIT_MS, () => callPlanning({ action: 'list' }))
    looking.current = reply.catch(() => {})
    return reply
  }
  const planning = useResource('planning', list, {
    failure: FAILURE,
    poll: { everyMs: PLANNING_POLL_MS, while: () => !action.busy },
  })

  const open = (next?: OpenForm) => {
    action.dismiss()
    setForm(next)
  }
  useAccountUpdate(() => {
    open()
    planning.reload()
  })

  const change = (request: PlanOperation) =>
    void action.run(FAILURE, async (step) => {
      await step(() => looking.current)
      try {
        planning.replace(await step(() => callPlanning(request)))
        setForm(undefined)
      } catch (error) {
        // With this refusal the host has paused the plan and stored what is to be reviewed.
        if (error instanceof CredentialVaultError && error.code === 'PLAN_LOGIN_REVIEW_REQUIRED') {
          planning.reload()
        }
        throw error
      }
    })

  return {
    snapshot: planning.data,
    loadError: planning.error,
    refusal: action.error,
    dismiss: action.dismiss,
    busy: action.busy,
    form,
    open,
    change,
  }
}
