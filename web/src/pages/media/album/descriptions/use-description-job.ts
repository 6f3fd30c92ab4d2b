import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { runAttempt, type AttemptMode } from '../../../../api/attempt.ts'
import { ConsoleApi } from '../../../../api/index.ts'
import { errorMessage } from '../../../../api/replies.ts'
import {
  buildAlbumDescriptionRequest,
  type AlbumDescriptionState,
} from '../../../../contracts/media/album-description.ts'
import { newRequestId } from '../../../../domain/request-id.ts'
import { refreshSessionUser, SESSION_USER } from '../../../../features/account/session-refresh.ts'
import { useCreditCosts } from '../../../../features/prices/credit-costs.ts'
import { runPaidAttempt } from '../../../../features/prices/paid-attempt.ts'
import type { Step } from '../../../../session/session-scope.ts'
import { useAction } from '../../../../ui/hooks/use-action.ts'
import { usePolling } from '../../../../ui/hooks/use-polling.ts'
import {
  descriptionRules,
  isDescriptionRefused,
  keepAttempt,
  readKeptAttempt,
  type DescriptionAttempt,
} from './description-attempt.ts'

const POLL_MS = 1000
const NOT_KEPT = '浏览器无法保存重试标识；提交后可从任务记录恢复'

export type AlbumDescriptionJob = ReturnType<typeof useAlbumDescriptionJob>

/**
 * Has album images described for credits, and follows the request to its end. While one is open no
 * other can start; it outlasts a reload. `onProgress` hears of every step that the service makes.
 */
export function useAlbumDescriptionJob(onProgress: () => void) {
  const unitCost = useCreditCosts().album_description
  const action = useAction([SESSION_USER])
  const [operation, setOperation] = useState(readKeptAttempt)
  const [result, setResult] = useState<AlbumDescriptionState>()
  const [isKept, setIsKept] = useState(true)
  const [pollError, setPollError] = useState('')
  const seenProgress = useRef('')

  const keep = (attempt: DescriptionAttempt | undefined) => {
    setOperation(attempt)
    setIsKept(keepAttempt(attempt) || !attempt)
  }
  const rules = { ...descriptionRules(unitCost), keep }

  const show = (state: AlbumDescriptionState) => {
    setResult(state)
    const progress = `${state.requestId}:${state.completed}:${state.status}`
    if (progress === seenProgress.current) return
    seenProgress.current = progress
    onProgress()
    void refreshSessionUser()
  }

  /** A look that fails says nothing of the request, which stays open. */
  const look = async (step: Step, attempt: DescriptionAttempt, unknownText?: string) =>
    show(await runAttempt(step, attempt, 'read', { ...rules, unknownText, isRefusal: () => false }))

  /** Also finds a request that another tab has started, or whose record was lost. */
  const lookAtLatest = async (step: Step) => {
    const [latest] = await step(ConsoleApi.albumDescriptionRequests)
    if (!latest) return
    const { requestId: key, request, status } = latest
    keep(status === 'pending' ? { key, ids: request.ids, unitCost: latest.unitCost } : undefined)
    show(latest)
  }

  const run = (attempt: DescriptionAttempt, mode: AttemptMode) =>
    action.run('暂未取得结果，请恢复原任务，避免重复扣费', async (step) => {
      setPollError('')
      if (mode === 'send') setResult(undefined)
      show(await runPaidAttempt(step, attempt, mode, { ...rules, isRefusal: isDescriptionRefused }))
    })

  const start = useEffectEvent(() => {
    const failure = '任务状态暂不可用，请恢复查询'
    void action.look(failure, (step) =>
      operation ? look(step, operation, failure) : lookAtLatest(step),
    )
  })
  useEffect(() => start(), [])

  const failure = action.error || pollError
  usePolling(async (step) => operation && look(step, operation), {
    everyMs: POLL_MS,
    enabled: operation !== undefined && !action.busy && !failure,
    onFailure: (cause) => setPollError(errorMessage(cause, '连接中断，请恢复图片描述任务')),
  })

  return {
    unitCost,
    result,
    operation,
    error: failure || (isKept ? '' : NOT_KEPT),
    busy: action.busy,
    blocked: action.busy || operation !== undefined,
    /** Fails only for ids that can't be sent. What becomes of the request shows in the job. */
    submit: async (ids: readonly string[]) => {
      if (operation) return
      await run({ ...buildAlbumDescriptionRequest({ ids }), key: newRequestId(), unitCost }, 'send')
    },
    recover: () =>
      operation ? run(operation, 'recover') : action.look('任务状态暂不可用', lookAtLatest),
  }
}
