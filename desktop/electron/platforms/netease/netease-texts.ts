import type { Failure } from '../kit/adapter-run.ts'
import type { RunTexts } from '../kit/run-texts.ts'

export const NETEASE_TEXTS = {
  editorNotFound: '未找到网易号图文编辑器，请完成登录或检查页面版本',
  editorAmbiguous: '发现多个网易号编辑区域，未填写内容',
  draftNotEmpty: '网易号打开了已有内容的草稿，已保留原文并停止填写',
  firstGuard: '未能建立网易号发布核对',
  secondGuard: '网易号页面已变化，未进入确认阶段',
  finalGuard: '网易号最终发布核对未能建立',
  submissionAuthRequired: '客户端尚未提供最终发布授权',
  stepsExceeded: '网易号发布确认步骤发生变化，已停止重复操作',
  submitTargetUnavailable: '网易号最终发布按钮或正文已变化，未点击发布',
  publicationUnconfirmed: '尚未核对到网易号公开全文，请到平台检查审核及发布结果',
  timeout: '网易号操作等待已超时，请先核对平台结果',
  stopped: '本机执行已停止，请核对网易号草稿和发布结果',
} satisfies RunTexts

export const FILL_TEXTS = {
  fillRefused: '网易号编辑器未接受正文',
  fillIncomplete: '网易号标题或配图位置不完整',
}

export const FOREIGN_POST = '未确认此文章来自当前发布流程，请核对网易号结果'

export const FAILURES = {
  notEnrolled: [
    'ACCOUNT_SETUP_REQUIRED',
    '网易号尚未完成入驻，暂时不能发布文章；请先在网易号平台完成入驻，其他发布任务会继续',
  ],
  staysBlank: [
    'LOAD_FAILED',
    '网易号页面资源加载失败，自动重载后仍未恢复。本次未填写或提交文章，请稍后重试；其他已就绪任务可以继续。',
  ],
  notVerified: [
    'VERIFICATION_REQUIRED',
    '网易号要求完成安全验证，未能在等待时间内完成；请在网易号窗口完成验证后重试，其他发布任务会继续',
  ],
  markerNotSelected: ['IMAGE_POSITION_UNCONFIRMED', '网易号配图原位置无法选定，请核对编辑器'],
  noImageEntry: ['IMAGE_DIALOG_UNAVAILABLE', '网易号图片入口无法识别，请核对编辑器版本'],
  noImageInput: ['IMAGE_INPUT_UNAVAILABLE', '网易号图片弹窗未提供唯一的原生上传入口'],
  imageNotUploaded: ['IMAGE_UPLOAD_FAILED', '网易号配图未上传完成或无法确认插入'],
  imageNotInserted: ['IMAGE_INSERT_FAILED', '网易号配图未插入原位置，请核对草稿'],
  contentDiffers: ['CONTENT_MISMATCH', '网易号全文、格式或配图与任务快照不一致'],
  imageKeysMissing: ['CONTENT_MISMATCH', '网易号配图标识未完整保存，未进入发布确认'],
  noCover: ['COVER_UNAVAILABLE', '网易号封面未能设置，请检查封面图后重试'],
  notDeclared: [
    'AI_DECLARATION_UNAVAILABLE',
    '网易号AI声明未能完成，请在声明栏选择“内容由AI生成”后重试',
  ],
} as const satisfies Record<string, Failure>

export function titleTooLong(maximum: number): Failure {
  return ['TITLE_INVALID', `当前网易号标题最多${maximum}字，请调整来源文章后重试`]
}
