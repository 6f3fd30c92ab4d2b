import { useEffect, useEffectEvent, useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import { ApiError } from '../../../api/request.ts'
import { isDefiniteRefusal } from '../../../api/write-outcome.ts'
import type { ErrorLogUpload } from '../../../contracts/settings/error-logs.ts'
import {
  acknowledgeDiagnostics,
  collectDiagnostics,
  type DiagnosticsCollection,
} from '../../../diagnostics/collection.ts'
import { redactDiagnosticText } from '../../../diagnostics/redaction.ts'
import { diagnosticsGeneration } from '../../../diagnostics/renderer-errors.ts'
import { cutText } from '../../../domain/text/cut-text.ts'
import { newRequestId } from '../../../domain/request-id.ts'
import { isDesktopMode } from '../../../session/runtime-mode.ts'
import { useAction, type Touched } from '../../../ui/hooks/use-action.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { guessErrorCategory } from './error-log-texts.ts'

export const MAX_DESCRIPTION = 2000

interface Problem {
  category: string
  description: string
}

/** Collects the recent errors as soon as it is used, and uploads them when the user has looked. */
export function useErrorUpload(logs: Touched, onUploaded: () => void) {
  const [previewing, setPreviewing] = useState(true)
  const collected = useResource('diagnostics', collectDiagnostics, {
    enabled: previewing,
    failure: '收集错误日志失败',
  })
  const [problem, setProblem] = useState<Problem>({ category: 'other', description: '' })
  /** Sent at least once, so it is only ever sent again as it is. */
  const [frozen, setFrozen] = useState<ErrorLogUpload>()
  const uploading = useAction([logs])
  const collection = collected.data

  const suggest = useEffectEvent((summary: string) =>
    setProblem({
      category: problem.category === 'other' ? guessErrorCategory(summary) : problem.category,
      description: problem.description.trim()
        ? problem.description
        : cutText(`客户端自动捕获：${summary}`, MAX_DESCRIPTION),
    }),
  )
  useEffect(() => {
    if (collection?.latestErrorSummary) suggest(collection.latestErrorSummary)
  }, [collection])

  const upload = () =>
    uploading.run('上传失败，请稍后重试', async (step) => {
      if (!collection) return
      if (collection.generation !== diagnosticsGeneration()) {
        throw new Error('登录账号已变化，请重新收集')
      }
      const report = frozen ?? buildReport(problem, collection)
      setFrozen(report)
      try {
        await step(() => ConsoleApi.createErrorLog(report))
      } catch (error) {
        if (isFinalRefusal(error)) setFrozen(undefined)
        throw error
      }
      acknowledgeDiagnostics(collection)
      setFrozen(undefined)
      setPreviewing(false)
      setProblem({ ...problem, description: '' })
      onUploaded()
      return '错误日志上传成功，技术人员可以在后台查看'
    })

  return {
    problem,
    setProblem,
    collection,
    collecting: collected.reading,
    uploading: uploading.busy,
    frozen: frozen !== undefined,
    message: uploading.message.text ? uploading.message : { ok: false, text: collected.error },
    collect: () => {
      uploading.dismiss()
      if (previewing) collected.reload()
      else setPreviewing(true)
    },
    cancel: () => setPreviewing(false),
    upload: () => void upload(),
  }
}

/** The service will never take this very report. A 409 tells that it has it already. */
function isFinalRefusal(error: unknown): boolean {
  return isDefiniteRefusal(error) && !(error instanceof ApiError && error.status === 409)
}

function buildReport(
  problem: Problem,
  { logContent, clientInfo }: DiagnosticsCollection,
): ErrorLogUpload {
  const description = redactDiagnosticText(problem.description.trim())
  if (!description) throw new Error('没有识别到明确错误，请简要描述出现问题时执行了什么操作')
  return {
    clientEventId: newRequestId(),
    category: problem.category,
    description,
    errorSummary: cutText(description, 500),
    logContent,
    clientInfo,
    source: isDesktopMode() ? 'desktop' : 'web',
  }
}
