import type { Failure } from '../kit/adapter-run.ts'
import type { RunTexts } from '../kit/run-texts.ts'

export const CTRIP_TEXTS = {
  editorNotFound: '未找到携程标题和正文编辑器，请检查登录或页面变化',
  editorAmbiguous: '发现多个携程编辑区域，请关闭多余编辑器后重新处理任务',
  draftNotEmpty: '携程打开了已有内容的草稿，已停止填写以保留原文',
  firstGuard: '未能建立携程发布核对，请关闭窗口重试',
  secondGuard: '携程页面已变化，未能完成发布核对',
  finalGuard: '最终发布核对未建立',
  submissionAuthRequired: '客户端未提供最终发布授权',
  submitTargetUnavailable: '发布前页面发生变化，未继续点击',
  publicationUnconfirmed: '尚未核对到本篇携程公开结果，请保留窗口等待或核对平台审核，不要重复投稿',
  timeout: '携程仍在等待必填字段或平台结果，已保留现场，请核对后处理，不要重复投稿',
  stopped: '本机携程执行已停止，请核对保留的草稿和平台结果',
} satisfies RunTexts

export const DIAGNOSIS_TEXTS = {
  ...CTRIP_TEXTS,
  timeout: '携程诊断等待已超时，没有申请发布许可或点击发布',
  stopped: '本机携程诊断已停止，本次没有申请发布许可或点击发布',
} satisfies RunTexts

export const FOREIGN_POST = '请从本篇提交结果打开公开文章'

export const FAILURES = {
  galleryNotEmpty: ['DRAFT_NOT_EMPTY', '携程编辑器存在原有配图，已停止上传以保留原草稿'],
  noImageInput: ['IMAGE_UPLOAD_FAILED', '未找到唯一的携程原生图片上传入口，未填写正文'],
  imageRefused: ['IMAGE_UPLOAD_FAILED', '携程报告配图上传失败或数量不符，未填写正文'],
  imageKeysChanged: ['IMAGE_UPLOAD_FAILED', '携程配图标识或顺序变化，未填写正文'],
  imageNotUploaded: ['IMAGE_UPLOAD_FAILED', '携程图片未上传完成，未填写正文'],
  typingRefused: ['FILL_FAILED', '携程编辑器未接受标题或正文，未继续操作'],
  contentDiffers: ['CONTENT_MISMATCH', '携程内容核对未通过，未进入发布确认'],
  notDeclared: [
    'AI_DECLARATION_REQUIRED',
    '携程内容声明未能选中。请在「内容类型声明」选择「含AI合成内容」，核对草稿后重试',
  ],
  guardLost: ['REVIEW_UNAVAILABLE', '未能恢复携程当前编辑页的发布核对，请保留草稿后重试'],
  diagnosed: [
    'DIAGNOSTIC_ONLY',
    '携程诊断已核对编辑内容，但平台拍摄日期与 POI 地点尚未核验，没有申请发布许可或点击发布。请保留草稿，待客户端支持事实读回后再处理任务。',
  ],
  postInDiagnosis: [
    'DIAGNOSTIC_ONLY',
    '携程诊断窗口没有发布许可，不能把公开页面登记为此任务的发布结果。',
  ],
} as const satisfies Record<string, Failure>
