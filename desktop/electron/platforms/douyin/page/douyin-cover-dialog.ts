/** The dialog that takes a video's own cover, and the confirmations that follow it. */
import { innermost, only, outermost } from '../../../page/elements.ts'
import { BUTTONS, isEnabled } from '../../kit/page/controls.ts'
import { allWordsOf } from '../../kit/page/page-basics.ts'
import type { CoverState, DouyinCommands, TargetAnswer } from '../douyin-commands.ts'
import { memory } from './douyin-memory.ts'
import {
  actionTarget,
  classOf,
  classWith,
  DIALOG,
  find,
  MODAL,
  targetOrMissing,
} from './douyin-search.ts'

const CONFIRM_WRAPPER = '.dy-creator-content-modal-confirm'
const DRAG_TEXT = '.semi-upload-drag-area-main-text'
const DRAG_AREA = `.semi-upload-drag-area,${classWith('uploaderWrapper')}`
const COVER_WORDS = /设置[横竖]?封面|选择封面|编辑封面|上传(?:本地)?封面|截取封面|检测封面/u
const CONFIRM_WORDS = /设置竖封面获更多流量|确定不设置|确认放弃|确认保存封面/u
const DECLARATION_TITLE = '对作品内容添加声明'

const STEP_LABELS = { next: ['下一步'], finish: ['完成', '保存', '确定'] }
const SKIP_LABELS = ['暂不设置', '跳过', '不设置', '直接完成', '确认保存', '继续保存']
const ACKNOWLEDGEMENTS = ['确定', '确认', '我知道了', '知道了']

export function readCover(): CoverState {
  const modal = findCoverModal()
  const confirmations = findConfirmations(modal)
  const count = (labels: string[]) =>
    modal && confirmations.length === 0 ? buttonsOf(modal, labels).length : 0
  const confirmation = only(confirmations)
  return {
    modalOpen: modal !== undefined || confirmations.length > 0,
    finishReady: count(STEP_LABELS.finish) === 1,
    nextReady: count(STEP_LABELS.finish) === 0 && count(STEP_LABELS.next) === 1,
    confirmOpen: confirmation !== undefined && confirmButton(confirmation) !== undefined,
    applied: memory().__vyrDouyinCoverApplied === true,
  }
}

export function switchToUploadTab(): DouyinCommands['cover-switch-upload-tab']['answer'] {
  const within = findCoverModal()
  if (!within) return { switched: false, reason: 'modal-closed' }
  if (find(`${DRAG_TEXT},${DRAG_AREA}`, { within }).length > 0) {
    return { switched: true, alreadyReady: true }
  }
  const labels = ['上传封面', '本地上传', '自定义封面']
  const [tab] = innermost(find('[role="tab"],div,span,button', { within, labels }))
  tab?.click()
  return { switched: tab !== undefined }
}

/** Of several uploaders the last counts: the first takes a reference image. */
export function coverUploadTarget(): TargetAnswer {
  const within = findCoverModal()
  if (!within) return { ready: false, reason: 'modal-closed' }
  const labels = ['上传封面', '点击上传', '点击上传封面', '选择图片', '本地上传']
  const control =
    only(find(DRAG_TEXT, { within })) ??
    find(`${DRAG_AREA},[class*="cropUploadWrapper"] [class*="upload-btn"]`, { within }).at(-1) ??
    find('.semi-upload [role="button"],button,[class*="upload-btn"]', { within, labels }).at(-1)
  return targetOrMissing(control, 'douyin-cover-upload')
}

export function coverStepTarget(step: keyof typeof STEP_LABELS): TargetAnswer {
  const modal = findCoverModal()
  if (!modal) return { ready: false, reason: 'modal-closed' }
  const [button, another] = buttonsOf(modal, STEP_LABELS[step])
  if (button && !another) return actionTarget(button, `douyin-cover-${step}`)
  return { ready: false, reason: button ? 'ambiguous' : 'disabled-or-missing' }
}

export function coverConfirmTarget(): TargetAnswer {
  const button = findConfirmations(findCoverModal()).map(confirmButton).find(Boolean)
  return button ? actionTarget(button, 'douyin-cover-confirm') : { ready: false }
}

function findCoverModal(): HTMLElement | undefined {
  const modals = findDialogs(`${MODAL},${DIALOG}`).filter(
    (dialog) => COVER_WORDS.test(allWordsOf(dialog)) && !isConfirmation(dialog),
  )
  return outermost(modals)[0]
}

function findConfirmations(modal: HTMLElement | undefined): HTMLElement[] {
  const dialogs = findDialogs(`${MODAL},${DIALOG},div${CONFIRM_WRAPPER} .dy-creator-content-modal`)
  return innermost(
    dialogs.filter((dialog) => {
      if (!modal) return isConfirmation(dialog)
      const isApart = !modal.contains(dialog) && !dialog.contains(modal)
      return isApart && (isConfirmation(dialog) || confirmButton(dialog) !== undefined)
    }),
  )
}

/** Never the declaration's, whose "确定" would declare something. */
function findDialogs(selector: string): HTMLElement[] {
  return find(selector).filter((dialog) => !allWordsOf(dialog).includes(DECLARATION_TITLE))
}

function isConfirmation(dialog: HTMLElement): boolean {
  return (
    dialog.closest(CONFIRM_WRAPPER) !== null ||
    dialog.querySelector(`${CONFIRM_WRAPPER}-content`) !== null ||
    /DualCoverModal/iu.test(classOf(dialog)) ||
    CONFIRM_WORDS.test(allWordsOf(dialog))
  )
}

/** Where both are offered, "确定" asks for one more cover. */
function confirmButton(dialog: HTMLElement): HTMLElement | undefined {
  return buttonsOf(dialog, SKIP_LABELS)[0] ?? buttonsOf(dialog, ACKNOWLEDGEMENTS)[0]
}

function buttonsOf(within: HTMLElement, labels: readonly string[]): HTMLElement[] {
  return find(BUTTONS, { within, labels }).filter(
    (button) => isEnabled(button) && !button.matches('.semi-button-disabled'),
  )
}
