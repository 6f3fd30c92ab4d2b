import type { Failure } from '../kit/adapter-run.ts'
import type { RunTexts } from '../kit/run-texts.ts'

const PAGE_CHANGED_BEFORE_SUBMIT = '小红书页面已变化，未能建立最终提交核对'

export const XIAOHONGSHU_TEXTS = {
  editorNotFound: '未找到小红书编辑器，请检查登录或页面变化',
  editorAmbiguous: '发现多个小红书编辑区域，请关闭多余编辑器后重新处理任务',
  draftNotEmpty: '小红书打开了已有内容的草稿，已停止填写以保留原文',
  firstGuard: '未能建立小红书发布核对，请关闭窗口重试',
  secondGuard: '小红书页面已变化，未能完成发布核对',
  finalGuard: PAGE_CHANGED_BEFORE_SUBMIT,
  submissionAuthRequired: '请从当前客户端重新启动托管发布',
  submitTargetUnavailable: PAGE_CHANGED_BEFORE_SUBMIT,
  publicationUnconfirmed:
    '尚未核对到同一标题和正文的小红书公开笔记，请在小红书窗口打开发布后的笔记全文',
  timeout: '小红书操作等待已超时，请核对平台结果后处理任务',
  stopped: '本机执行已停止，请核对小红书草稿和发布结果',
} satisfies RunTexts

export const FILL_TEXTS = {
  fillRefused: '小红书编辑器未接受正文，未继续操作',
  fillIncomplete: '小红书标题或配图位置未能完整填写',
}

export const FOREIGN_NOTE = '未确认此笔记来自当前人工发布流程，请核对平台结果'

export const FAILURES = {
  composerMisclicked: [
    'COMPOSER_UNAVAILABLE',
    '小红书创作入口操作未通过核对，请保留窗口并从 VYR 重试',
  ],
  draftRestored: ['FILL_FAILED', '小红书恢复了已有草稿，已停止填写以保留原文'],
  titleRefused: ['FILL_FAILED', '小红书标题未能保存，已停止填写'],
  noDeclaration: [
    'AI_DECLARATION_UNAVAILABLE',
    '小红书当前编辑页没有 AI 创作声明选项，未提交。请在保留窗口核对这篇笔记，或在任务中关闭 AI 创作声明后重试',
  ],
  phoneRequired: [
    'PHONE_BINDING_REQUIRED',
    '正文和配图已填写，但小红书要求先绑定手机号。请在小红书 App 的“设置→账户与安全→手机号”完成绑定，再回到 VYR 重试。请在保留的页面核对草稿是否已保存',
  ],
} as const satisfies Record<string, Failure>
