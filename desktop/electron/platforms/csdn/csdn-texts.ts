import type { Failure } from '../kit/adapter-run.ts'
import type { RunTexts } from '../kit/run-texts.ts'

export const CSDN_TEXTS = {
  editorNotFound: '未找到 CSDN 标题和正文编辑器，请检查登录或页面变化',
  editorAmbiguous: '发现多个 CSDN 编辑区域，未填写任何内容',
  draftNotEmpty: 'CSDN 打开了已有内容的草稿，已停止填写以保留原文',
  firstGuard: '未能建立 CSDN 发布核对，请关闭窗口重试',
  secondGuard: 'CSDN 页面已变化，未能完成发布核对',
  finalGuard: 'CSDN 最终发布核对未能建立',
  submissionAuthRequired: '客户端尚未提供最终发布授权',
  stepsExceeded: 'CSDN 发布确认步骤发生变化，已停止重复操作',
  submitTargetUnavailable: 'CSDN 最终发布按钮或正文已变化，未点击发布',
  publicationUnconfirmed: '尚未核对到 CSDN 公开全文，请到平台确认审核和发布结果',
  timeout: 'CSDN 操作等待已超时，请核对平台结果后处理任务',
  stopped: '本机执行已停止，请核对 CSDN 草稿和发布结果',
} satisfies RunTexts

export const FILL_TEXTS = {
  fillRefused: 'CSDN 编辑器未接受正文，未继续操作',
  fillIncomplete: 'CSDN 标题或配图位置未能完整填写',
}

export const OPENER_UNAVAILABLE = 'CSDN 发布文章入口已变化，未打开配置弹窗'
export const FOREIGN_POST = '未确认此文章来自当前人工发布流程，请核对平台结果'

export const FAILURES = {
  noImageEntry: ['IMAGE_DIALOG_UNAVAILABLE', 'CSDN 正文图片入口无法识别，请核对编辑器版本'],
  noImageInput: ['IMAGE_INPUT_UNAVAILABLE', 'CSDN 图片上传未提供唯一的原生上传入口'],
  imageNotInserted: [
    'IMAGE_INSERT_FAILED',
    'CSDN 正文配图未上传完成或未能替换到原定位置；已保留正文，请检查草稿',
  ],
  contentDiffers: ['CONTENT_MISMATCH', 'CSDN 正文或配图与快照不一致，未进入发布确认'],
  filledDraftDiffers: ['CONTENT_MISMATCH', '草稿填写后正文或配图发生变化，请检查当前页面'],
  noSaveButton: ['DRAFT_SAVE_FAILED', 'CSDN 保存草稿入口无法识别，未能确认草稿已保存'],
  savedDraftDiffers: ['DRAFT_SAVE_FAILED', '保存草稿后正文或配图发生变化，请检查当前页面'],
} as const satisfies Record<string, Failure>
