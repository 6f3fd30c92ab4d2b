/*
 * Turns a named reason for stopping a submission into a publishing error. The name selects a fixed
 * pair of error code and user message, and failSubmission passes both to publishFail, so control
 * never comes back to the caller.
 */
import { publishFail } from '../../../../publishing/publishing-error.ts'

/**
 * Keys may share a code: pageLeft, hostedChanged and manualChanged all carry
 * XHS_FINAL_FORM_CHANGED, so only the message tells them apart. The const assertion keeps each
 * entry a pair, which the destructuring in failSubmission relies on.
 */
const FAILURES = {
  noPermission: ['SUBMISSION_PERMISSION_REQUIRED', '请从当前客户端重新启动托管发布'],
  postedByPage: [
    'XHS_PUBLICATION_UNCONFIRMED',
    '小红书页面已发出发布请求，结果尚未确认。请查看平台笔记管理，本次不会自动重复提交',
  ],

  hostedWithoutHandOff: [
    'XHS_GENERATION_UNCONFIRMED',
    '小红书成稿没有本次完整生成记录，未提交。请核对保留的草稿后从 VYR 重试',
  ],
  noTarget: [
    'XHS_FINAL_TARGET_UNCONFIRMED',
    '未能确认当前小红书发布按钮，未提交。请核对保留窗口的弹层和发布表单',
  ],
  pageLeft: [
    'XHS_FINAL_FORM_CHANGED',
    '小红书发布页面在核对期间发生跳转，未提交。请核对保留窗口后从 VYR 重试',
  ],
  hostedUnobserved: [
    'XHS_PUBLICATION_OBSERVER_UNAVAILABLE',
    '发布结果的观察未就绪，未提交。请关闭保留窗口后从 VYR 重试',
  ],
  hostedChanged: [
    'XHS_FINAL_FORM_CHANGED',
    '小红书标题、描述或成稿图片在提交核对时发生变化，已停止提交。请核对保留窗口后从 VYR 重试',
  ],

  manualWithoutHandOff: [
    'XHS_GENERATION_UNCONFIRMED',
    '小红书成稿没有本次完整生成记录，未允许提交。请核对保留的草稿后从 VYR 重试',
  ],
  manualChangedBefore: [
    'XHS_FINAL_FORM_CHANGED',
    '小红书标题、描述或成稿图片已发生变化，已停止进入发布确认。请核对保留窗口后从 VYR 重试',
  ],
  manualUnobserved: [
    'XHS_PUBLICATION_OBSERVER_UNAVAILABLE',
    '发布结果的观察未就绪，未允许提交。请关闭保留窗口后从 VYR 重试',
  ],
  manualChanged: [
    'XHS_FINAL_FORM_CHANGED',
    '小红书标题、描述或成稿图片在提交核对时发生变化，已停止发布。请核对保留窗口后从 VYR 重试',
  ],
  notReleased: ['XHS_REVIEW_UNAVAILABLE', '未能放行当前小红书人工发布确认，请关闭窗口后重试'],
} as const

export type SubmissionFailure = keyof typeof FAILURES

export function failSubmission(failure: SubmissionFailure): never {
  const [code, message] = FAILURES[failure]
  return publishFail(code, message)
}
