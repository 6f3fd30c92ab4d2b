import { useEffect, useEffectEvent, useState } from 'react'
import type { Attempt, AttemptMode } from '../../../api/attempt.ts'
import { ConsoleApi } from '../../../api/index.ts'
import type {
  QuestionGenerationResult,
  QuestionGenerationState,
} from '../../../contracts/brand/question-generation.ts'
import {
  buildQuestionGenerationRequest,
  type QuestionGenerationRequest,
} from '../../../contracts/brand/question-request.ts'
import { asObject, ensure } from '../../../contracts/readers.ts'
import { FOREIGN_RESULT } from '../../../contracts/request-state.ts'
import { readConfirmedCost } from '../../../domain/prices.ts'
import { checkRequestId, newRequestId } from '../../../domain/request-id.ts'
import { SESSION_USER } from '../../../features/account/session-refresh.ts'
import { runPaidAttempt } from '../../../features/prices/paid-attempt.ts'
import { currentOwner } from '../../../session/owner.ts'
import type { Step } from '../../../session/session-scope.ts'
import { readTabRecord, writeTabRecord } from '../../../session/tab-storage.ts'
import { useAction } from '../../../ui/hooks/use-action.ts'

const FAILURE = '生成结果暂时无法获取，请点击恢复生成结果'

interface GenerationAttempt {
  requestId: string
  request: QuestionGenerationRequest
  /** The price that the user saw. A resend carries it again, never today's. */
  expectedCost?: number
}

/**
 * Generates questions for a keyword, and pays once. The attempt is kept until its questions are
 * saved or given up, so that a reload shows them again.
 */
export function useKeywordGeneration(keywordId: string) {
  const storageKey = `vyr-keyword-generation:${currentOwner().userId}:${keywordId}`
  const action = useAction([SESSION_USER])
  const [attempt, setAttempt] = useState(() => readTabRecord(storageKey, parseAttempt))
  const [result, setResult] = useState<QuestionGenerationResult>()

  const store = (next: GenerationAttempt | undefined) => {
    setAttempt(next)
    writeTabRecord(storageKey, next)
  }

  const pursue = async (step: Step, wanted: GenerationAttempt, mode: AttemptMode) => {
    const { requestId, request, expectedCost } = wanted
    let wasSent = false
    const state = await runPaidAttempt<Attempt, QuestionGenerationState>(
      step,
      { key: requestId },
      mode,
      {
        keep: (kept) => store(kept && wanted),
        async send() {
          wasSent = true
          const reply = await ConsoleApi.generateQuestions({ ...request, expectedCost }, requestId)
          return { requestId: reply.requestId, request, status: 'succeeded', result: reply }
        },
        read: () => ConsoleApi.keywordGeneration(requestId),
        isPending(_attempt, found) {
          ensure(found.requestId === requestId, FOREIGN_RESULT)
          return found.status !== 'failed'
        },
        // Any other refusal, such as one for too few credits, can be made good: then this one goes on.
        isRefusal: ({ details }) =>
          details.terminal === true || details.code === 'KEYWORD_PRICE_CHANGED',
        unknownText: '上次请求尚未提交，点击“恢复生成结果”可继续。',
      },
    )
    if (state.status === 'failed') throw new Error(state.error)
    ensure(state.status === 'succeeded', '生成仍在进行，请稍后点击“恢复生成结果”。')
    setResult(state.result)
    return wasSent ? undefined : '已恢复上次生成结果，没有重复收费。'
  }

  // Opening the page only looks: it never sends a paid request.
  const restore = useEffectEvent(() => {
    if (attempt) void action.look(FAILURE, (step) => pursue(step, attempt, 'read'))
    else writeTabRecord(storageKey, undefined)
  })
  useEffect(() => restore(), [])

  const pending = attempt !== undefined && result === undefined
  return {
    attempt,
    result,
    pending,
    busy: action.busy,
    message: action.message,
    /** With a pending attempt it recovers that one, whatever is asked for. */
    generate: (values: unknown, expectedCost: number) =>
      action.run(FAILURE, (step) => {
        if (pending) return pursue(step, attempt, 'recover')
        const request = buildQuestionGenerationRequest(values)
        setResult(undefined)
        return pursue(step, { requestId: newRequestId(), request, expectedCost }, 'send')
      }),
    clear() {
      store(undefined)
      setResult(undefined)
      action.dismiss()
    },
  }
}

function parseAttempt(stored: unknown): GenerationAttempt {
  const { requestId, request } = asObject(stored)
  return {
    requestId: checkRequestId(requestId),
    request: buildQuestionGenerationRequest(request),
    expectedCost: readConfirmedCost(stored),
  }
}
