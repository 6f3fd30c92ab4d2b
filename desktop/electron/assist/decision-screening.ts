/** The service may be wrong or worse: these tests stand between its advice and the user's account. */
import type { AiAssistDecision, AiAssistNode, AssistIdentity } from './assist-contract.ts'
import {
  isConfirmationText,
  isHazardousAiTargetText,
  isNavigationOnlyAiTargetText,
  isPublishingAnswerText,
  isRetryText,
  isSignInText,
  isSubmitLikeAiTargetText,
  isUploadEntryText,
} from './label-rules.ts'

export const SUBMIT_STAGES = ['locate-submit', 'monitor-submit']

/** Their click passes no submit boundary, so it must never publish. */
const PREPARING_STAGES = ['dismiss-modal', 'locate-declaration', 'locate-upload']

const MODAL_WORDS =
  /^(?:登录|注册|登录\/注册|立即登录|去登录|扫码登录|安全验证|完成验证|请完成验证|实名认证|账号入驻|我知道了|知道了|好的|跳过|立即体验|暂不开启|暂不设置|不再提示|直接完成|确认保存|继续保存|确定|确认|完成|关闭)$/u
const MODAL_PATTERNS =
  /关闭.*(?:助手|引导|弹窗|提示|面板)|验证码|二维码|今日发文次数|已达上限|封禁|冻结/u

export interface Occasion {
  channel: AssistIdentity['channel']
  stage: string
  /** Submit clicks that the task has made so far. */
  submitClicks: number
}

export interface Advice {
  decision: AiAssistDecision
  primaryNode: AiAssistNode | undefined
  secondaryNode: AiAssistNode | undefined
}

/** False when the page shows nothing that an answer could rightly name. */
export function isWorthAsking({ stage, submitClicks }: Occasion, nodes: AiAssistNode[]): boolean {
  if (stage === 'dismiss-modal') return nodes.some((node) => suggestsModal(node))
  // A second step is only ever a confirmation; without a dialog the first may still be under way.
  const isSecondStep = stage === 'locate-submit' && submitClicks > 0
  return !isSecondStep || nodes.some((node) => node.inDialog)
}

/** Whether a decision to act may be followed. */
export function isSafeToFollow(occasion: Occasion, advice: Advice): boolean {
  const { decision, primaryNode: node, secondaryNode } = advice
  if (!node || isHazardous(node)) return false
  if (occasion.channel === 'probe' && !suitsLoginCheck(node, decision)) return false
  const isUploadEntry = occasion.stage === 'locate-upload' && isUploadEntryText(nameOf(node))
  if (PREPARING_STAGES.includes(occasion.stage) && isSubmitLike(node) && !isUploadEntry)
    return false
  if (occasion.stage === 'dismiss-modal' && mayBeSubmitStep(node, occasion)) return false
  if (SUBMIT_STAGES.includes(occasion.stage) && !couldSubmit(node, occasion)) return false
  if (decision.action !== 'fill-editor-pair') return true
  return secondaryNode !== undefined && !isHazardous(secondaryNode)
}

function suggestsModal({ inDialog, text, ariaLabel }: AiAssistNode): boolean {
  return inDialog || MODAL_WORDS.test(text.trim()) || MODAL_PATTERNS.test(joined(text, ariaLabel))
}

/** A check only clears the view. It never signs in, types or sends. */
function suitsLoginCheck(node: AiAssistNode, { action }: AiAssistDecision): boolean {
  if (isSubmitLike(node) || isSignInText(nameOf(node)) || isEditableFieldNode(node)) return false
  return action === 'dismiss-modal' || action === 'click-node'
}

/** After a publish click a dialog's 确定 is the next step, which only `locate-submit` may take. */
function mayBeSubmitStep(node: AiAssistNode, { submitClicks }: Occasion): boolean {
  const name = nameOf(node)
  return isPublishingAnswerText(name) || (submitClicks > 0 && isConfirmationText(name))
}

function couldSubmit(node: AiAssistNode, { stage, submitClicks }: Occasion): boolean {
  if (isEditableFieldNode(node) || isNonButtonFormToggleNode(node)) return false
  if (stage !== 'locate-submit') return true
  const name = nameOf(node)
  const mayFollowClick = node.inDialog === true && !isRetryText(name)
  return (submitClicks === 0 || mayFollowClick) && !isNavigationOnlyAiTargetText(name)
}

function isHazardous(node: AiAssistNode): boolean {
  return isHazardousAiTargetText(labelOf(node))
}

function isSubmitLike(node: AiAssistNode): boolean {
  return [node.text, node.ariaLabel ?? '', labelOf(node)].some(isSubmitLikeAiTargetText)
}

function isEditableFieldNode({ contentEditable, tag, type = 'text' }: AiAssistNode): boolean {
  if (contentEditable || tag === 'textarea') return true
  return tag === 'input' && !/^(?:submit|button|image)$/iu.test(type)
}

function isNonButtonFormToggleNode({ tag, role = '', type = '' }: AiAssistNode): boolean {
  return (
    ['label', 'select', 'option'].includes(tag) ||
    /^(?:radio|checkbox|switch|option|combobox|tab)$/iu.test(role) ||
    /^(?:radio|checkbox|file)$/iu.test(type)
  )
}

function nameOf({ text, ariaLabel = '' }: AiAssistNode): string {
  return text || ariaLabel
}

function labelOf({ text, ariaLabel, placeholder }: AiAssistNode): string {
  return joined(text, ariaLabel, placeholder)
}

function joined(...texts: (string | undefined)[]): string {
  return texts.filter(Boolean).join(' ')
}
