import type { Failure } from '../kit/adapter-run.ts'
import type { RunTexts } from '../kit/run-texts.ts'

export const ZHIHU_TEXTS = {
  editorNotFound: '未找到知乎编辑器，请检查登录或页面变化',
  editorAmbiguous: '发现多个知乎编辑区域，请关闭多余编辑器后重新处理任务',
  draftNotEmpty: '知乎打开了已有内容的草稿，已停止填写以保留原文',
  firstGuard: '未能建立知乎发布核对',
  secondGuard: '重开知乎草稿后无法建立发布核对',
  finalGuard: '知乎最终发布核对未能建立',
  submissionAuthRequired: '客户端尚未提供最终发布授权',
  stepsExceeded: '知乎发布确认步骤发生变化，已停止重复操作',
  submitTargetUnavailable: '知乎最终发布按钮或正文已变化，未点击发布',
  publicationUnconfirmed: '尚未核对到同一草稿的公开文章，请先到知乎确认结果',
  timeout: '知乎操作等待已超时，请核对平台结果后处理任务',
  stopped: '本机执行已停止，请核对知乎草稿和发布结果',
} satisfies RunTexts

export const FILL_TEXTS = {
  fillRefused: '知乎编辑器未接受正文，未继续操作',
  fillIncomplete: '知乎标题或配图位置未能完整填写',
}

export const FAILURES = {
  noDraftForImages: ['DRAFT_NOT_SAVED', '知乎尚未返回草稿地址，已保留正文，未开始上传图片'],
  noDraft: ['DRAFT_NOT_SAVED', '知乎尚未返回草稿地址，无法确认保存结果'],
  reopenedDraftDiffers: ['DRAFT_NOT_SAVED', '重开知乎草稿后正文或配图与保存前不一致，请先核对草稿'],
  slotNotDeleted: ['IMAGE_SLOT_DELETE_FAILED', '知乎未保存配图位置的修改，已停止上传并保留草稿'],
  slotNotSelected: [
    'IMAGE_SLOT_SELECTION_FAILED',
    '知乎配图位置未能准确选中，已停止上传并保留草稿',
  ],
  imageNotTaken: ['IMAGE_PASTE_UNSUPPORTED', '知乎未接受图片上传，请核对编辑器版本'],
  imageNotUploaded: ['IMAGE_UPLOAD_FAILED', '知乎配图未上传完成，请检查平台草稿'],
  imageRejected: ['IMAGE_PROVIDER_REJECTED', '知乎图片库报告格式不支持，已保留草稿，未继续发布'],
  imageNotInserted: ['IMAGE_INSERT_FAILED', '知乎图片库未能确认单张配图，已保留草稿，未继续发布'],
  contentDiffers: ['CONTENT_MISMATCH', '知乎正文、格式或配图与快照不一致，未进入发布确认'],
  notDeclared: [
    'AI_DECLARATION_UNCONFIRMED',
    '知乎 AI 创作声明未能确认，已保留草稿和窗口，请核对创作声明后继续',
  ],
  publishedEarly: ['REVIEW_INCOMPLETE', '发布发生在草稿核对完成之前，请先核对知乎结果'],
  publishedUndeclared: ['AI_UNCONFIRMED', '尚未确认 AI 创作声明，请先核对知乎发布结果'],
} as const satisfies Record<string, Failure>

const CHOOSER_FAILURES: Readonly<Record<string, Failure>> = {
  'chooser-not-opened': ['IMAGE_CHOOSER_TIMEOUT', '知乎图片按钮没有打开文件选择器'],
  'ambiguous-local-upload': ['IMAGE_CHOOSER_INPUT_MISMATCH', '知乎素材窗口出现多个本地图片入口'],
  'missing-node': ['IMAGE_CHOOSER_NODE_MISSING', '知乎文件选择器没有提供图片输入节点'],
  'foreign-frame': ['IMAGE_CHOOSER_FRAME_MISMATCH', '知乎文件选择器来自非正文页面'],
  'unexpected-input': ['IMAGE_CHOOSER_INPUT_MISMATCH', '知乎文件选择器不是图片输入框'],
}

export function chooserFailure(reason: string): Failure {
  const [code, message] = CHOOSER_FAILURES[reason] ?? [
    'IMAGE_FILE_INJECTION_FAILED',
    '知乎图片输入框未接受文件',
  ]
  return [code, `${message}，已保留草稿，未继续发布`]
}
