import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { BridgeReply } from '#bridge/channel.ts'
import type { PublishingTaskSnapshot } from '#bridge/publishing-snapshot.ts'
import { usePublishingQueue } from '../../../features/publishing-queue/publishing-queue.tsx'
import { desktopBridge } from '../../../session/bridge.ts'
import type { Step } from '../../../session/session-scope.ts'
import { getSessionToken } from '../../../session/session-store.ts'
import { TOUCHES_NOTHING, useAction } from '../../../ui/hooks/use-action.ts'
import { usePolling } from '../../../ui/hooks/use-polling.ts'
import { isExecuting, isFollowingUp, isQueueIdle } from './review-rules.ts'

const POLL_MS = 3000
const STEP_FAILED = '本机操作未完成，请重新同步执行记录'
const WINDOW_FAILED = '本机操作未完成，请重试'
const STILL_AT_WORK =
  '未能确认自动处理已停止，它可能仍在继续。请在发布记录查看进度，或暂停发布助手后再手动处理。'
const AUTOMATIC = { mode: 'automatic', imagePolicy: 'require-images' }
const NO_FAILURE = { code: '', message: '' }

export interface ReviewTarget {
  taskId: string
  /** A task that failed or was cancelled is begun anew. */
  retryFailed?: boolean
  /** Once approved, the host also presses the platform's button. */
  automatic?: boolean
}

type ReviewStep = 'prepare' | 'retry' | 'approve' | 'recoverReceipt'
type TaskReply = BridgeReply<PublishingTaskSnapshot | null>

export type Review = ReturnType<typeof useReview>

/** One task in the host's hands, from its claim until the user lets go of it. */
export function useReview(
  { taskId, retryFailed, automatic }: ReviewTarget,
  onClosed: (problem?: string) => void,
) {
  const publishing = desktopBridge()!.publishing
  const [token] = useState(() => getSessionToken() ?? '')
  const queueIsIdle = isQueueIdle(usePublishingQueue())
  const [snapshot, setSnapshot] = useState<PublishingTaskSnapshot>()
  const [failure, setFailure] = useState(NO_FAILURE)
  // Apart, since an approval lasts as long as the publication, which the other two show and stop.
  // The page reads its tasks again once the dialog has gone.
  const working = useAction(TOUCHES_NOTHING)
  const focusing = useAction(TOUCHES_NOTHING)
  const closing = useAction(TOUCHES_NOTHING)
  /** Rises as a step begins and ends, so that no older status overwrites its result. */
  const generation = useRef(0)
  const isClosed = useRef(false)

  const ask = async (call: () => Promise<TaskReply>, message: string, step: Step) => {
    const reply = await step(() =>
      call().catch((): TaskReply => ({ ok: false, code: '', message })),
    )
    if (!reply.ok) setFailure(reply)
    else if (reply.data) setSnapshot(reply.data)
    return reply.ok
  }

  const refusalOf = (name: ReviewStep) => {
    if (automatic && name !== 'recoverReceipt' && !publishing.singleTaskAutomaticSubmission) {
      return '请更新客户端后再自动执行单个任务'
    }
    if (automatic && name === 'approve' && !queueIsIdle)
      return '请先确认本机队列已停止，再自动执行此任务'
    return name in publishing ? '' : '当前客户端不支持本机重试，请更新客户端'
  }

  const runReviewStep = (name: ReviewStep) =>
    void working.run(
      STEP_FAILED,
      async (step) => {
        const message = refusalOf(name)
        setFailure({ code: '', message })
        if (message) return
        const call = () =>
          name === 'approve' && automatic
            ? publishing.approve(token, taskId, AUTOMATIC)
            : publishing[name](token, taskId)
        generation.current += 1
        await ask(call, STEP_FAILED, step)
        generation.current += 1
      },
      name,
    )

  usePolling(
    async (step) => {
      const begun = generation.current
      const reply = await step(() => publishing.status(token, taskId))
      if (reply.ok && reply.data && begun === generation.current) setSnapshot(reply.data)
    },
    { everyMs: POLL_MS, enabled: !closing.busy },
  )

  /** The host looks for the post by itself, for days, whoever looks on. */
  const isOnlyFollowed = isFollowingUp(snapshot) && !isExecuting(snapshot) && !working.busy
  const begin = useEffectEvent(() => runReviewStep(retryFailed ? 'retry' : 'prepare'))
  const abandon = useEffectEvent(() => {
    if (!isClosed.current && !isOnlyFollowed) publishing.close(token, taskId).catch(() => {})
  })
  const pendingClose = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => {
    clearTimeout(pendingClose.current)
    begin()
    // The host must not hold a task that nobody looks at. React may mount the dialog again at once.
    return () => {
      pendingClose.current = setTimeout(() => abandon())
    }
  }, [])

  /** Also when the host couldn't end the review. Then the user has to know that work may go on. */
  const leave = () => {
    const isAtWork = working.running === 'approve' || isExecuting(snapshot)
    onClosed(isClosed.current || !isAtWork ? undefined : STILL_AT_WORK)
  }

  const close = () => {
    // The dialog lets its user press again only when the answer is long overdue.
    if (closing.busy) return leave()
    void closing.run(WINDOW_FAILED, async (step) => {
      isClosed.current = await ask(() => publishing.close(token, taskId), WINDOW_FAILED, step)
      leave()
    })
  }

  return {
    snapshot,
    failure,
    queueIsIdle,
    busy: working.busy,
    recovering: working.running === 'recoverReceipt',
    closing: closing.busy,
    run: runReviewStep,
    focus: () =>
      void focusing.run(WINDOW_FAILED, async (step) => {
        await ask(() => publishing.focus(token, taskId), WINDOW_FAILED, step)
      }),
    /** Ends what the host does for the task, also its search for the post. */
    close,
    /** Only ends what nobody would look at any more. */
    dismiss: isOnlyFollowed ? leave : close,
  }
}
