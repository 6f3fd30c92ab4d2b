/** Why a bound draft has not become a note. The window stays open each time, with the work in it. */
import type { LayoutResult } from './layout/layout-workflow.ts'

export const LAYOUT_UNFINISHED =
  '小红书原稿或排版准备尚未核对完成，未进入生成成稿或发布。请在保留窗口核对正文、配图、封面和摘要，关闭前请先“暂存离开”并核对保存结果'

export const GENERATION_UNPROVED =
  '小红书成稿表单已填写，尚未确认完整的生成记录或托管提交条件，因此未发布。请在保留窗口核对全部图片；关闭前请先“暂存离开”并核对保存结果。自动发布请从 VYR 重新创建托管任务'

const FINAL_FORM_MESSAGES = new Map<unknown, string>([
  [
    'document-changed',
    '小红书生成成稿时页面发生跳转，已停止操作。请在保留窗口核对所有图片和填写内容，再重新创建任务',
  ],
  [
    'final-field-focus-unconfirmed',
    '小红书成稿编辑区未取得输入焦点，已停止填写。请在保留窗口核对标题和正文说明，关闭前请先“暂存离开”并核对保存结果',
  ],
  [
    'final-field-conflict',
    '小红书成稿标题或正文说明已有未确认的内容，已停止覆盖。请在保留窗口核对标题和正文说明，关闭前请先“暂存离开”并核对保存结果',
  ],
  [
    'final-form-timeout',
    '小红书成稿表单在等待时限内仍未完整就绪，已停止操作。请在保留窗口检查图片是否处理完成，并核对标题、正文说明和 AI 声明；关闭前请先“暂存离开”并核对保存结果',
  ],
])

export function finalFormMessage(reason: unknown): string {
  return (
    FINAL_FORM_MESSAGES.get(reason) ??
    '小红书生成图片或成稿表单尚未完整核对，已停止操作。请在保留窗口检查所有图片是否完成处理，并核对标题、正文说明和 AI 声明；关闭前请先“暂存离开”并核对保存结果'
  )
}

/** For a window that goes no further than the layout, or not even there. */
export function layoutOnlyMessage(layout: LayoutResult | undefined): string {
  if (!layout) {
    return '小红书原稿已填写并核对，尚未自动核对排版成稿，因此未发布。请在保留窗口点击“一键排版”，核对全部文字和图片；关闭窗口前请先使用平台“暂存离开”并核对保存结果'
  }
  if (layout.ready) {
    return '小红书原稿和排版内容已核对，尚未自动核对下一步生成的图片卡片，因此未发布。请在保留窗口点击“下一步”，核对全部卡片、标题、正文说明和 AI 声明；关闭窗口前请先“暂存离开”并核对保存结果'
  }
  if (layout.reason === 'document-changed') {
    return '小红书页面在排版时发生了跳转，已停止处理。请核对保留窗口中的正文和图片，再重新创建任务'
  }
  return layout.reason === 'layout-content-mismatch'
    ? '小红书排版后的文字、标题或图片未通过完整核对，已停止处理。请在保留窗口核对所有卡片，关闭前请先“暂存离开”并核对保存结果'
    : '小红书原稿已核对，但自动排版或封面设置尚未确认，已停止处理。请在保留窗口核对排版，关闭前请先“暂存离开”并核对保存结果'
}
