import { isPastSubmitBoundary } from '#bridge/publishing-snapshot.ts'
import {
  explainPublishFailure,
  type PublishFailure,
} from '../../contracts/publishing/failure-advice.ts'

/** A failure text of the host: its words, then the stage if there was one, and a code. */
const FAILURE = /^(.*?)（(?:([^（）]{1,20})：)?([A-Z][A-Z0-9_]{1,79})）$/su

/** Says in plain words what a failure text means for the user. Any other text stays as it is. */
export function publishFailureText(text: string, override = ''): string {
  if (override) return override
  const [failure, lead = '', stage, code = ''] = FAILURE.exec(text.trim()) ?? []
  if (failure === undefined) return text.trim()

  const at = stage === undefined ? '' : `（${stage}）`
  if (code.endsWith('_WINDOW_CLOSED')) {
    return '平台发布窗口已提前关闭，本次提交结果待核对；请先在平台查看是否已发表，避免重复发布。'
  }
  if (code.endsWith('_EDITOR_FOCUS_FAILED')) {
    return `编辑器焦点切换或被弹窗遮挡${at}，本次未提交；可打开原窗口继续处理。`
  }
  if (code.includes('_IMAGE_')) {
    return `文章配图步骤暂未自动完成${at}，本次未提交；可在平台窗口核对配图后继续。`
  }
  if (code.includes('_COVER_')) {
    return `文章封面尚未自动选定${at}，本次未提交；可在平台窗口选择封面后继续。`
  }
  return explainOther(lead.trim(), stage)
}

function explainOther(lead: string, stage: string | undefined): string {
  if (stage !== undefined) {
    return `${lead || '自动操作暂未完成'}（${stage}环节），可打开原窗口或草稿继续处理。`
  }
  return ['', '操作未完成', '执行中断'].includes(lead)
    ? '本次自动操作暂未完成，可打开原窗口继续处理或重新安排。'
    : lead
}

/** Whether a task that failed in this phase may have reached its platform. */
export function failureOutcome(phase: string): PublishFailure['outcome'] {
  if (phase === 'stopped') return 'not-submitted'
  // The post of a saved receipt is out: until the service knows, nobody must be told to publish again.
  return isPastSubmitBoundary(phase) || phase === 'receipt' ? 'uncertain' : undefined
}

/**
 * The advice that takes the place of a failure's own text, or "" when that says enough. A task that
 * may have reached its platform always has one: the text alone could claim that nothing was sent.
 */
export function publishFailureAdvice(failure: PublishFailure): string {
  const advice = explainPublishFailure(failure)?.message
  if (advice) return advice
  return failure.outcome === 'uncertain' ? '提交结果待核对，请先在平台查看，避免重复发布。' : ''
}
