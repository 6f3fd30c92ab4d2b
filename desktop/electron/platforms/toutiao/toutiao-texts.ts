import type { Failure } from '../kit/adapter-run.ts'
import type { RunTexts } from '../kit/run-texts.ts'

export const TOUTIAO_TEXTS = {
  editorNotFound: '未找到今日头条标题和正文，请检查登录或页面变化',
  editorAmbiguous: '发现多个头条标题或正文区域，未填写任何内容',
  draftNotEmpty: '头条草稿没能清空，已停止填写',
  firstGuard: '未能建立头条发布核对，请关闭窗口重试',
  secondGuard: '头条页面已变化，未能完成发布核对',
  finalGuard: '头条页面已变化，未能建立最终提交核对',
  submissionAuthRequired: '请从当前客户端重新启动托管发布',
  // No failure here: a control that has gone before its click is looked for again.
  submitTargetUnavailable: '',
  publicationUnconfirmed: '尚未核对到标题和正文一致的头条公开文章，请在头条窗口打开发布后的全文',
  timeout: '头条操作等待已超时，请核对平台结果后处理任务',
  stopped: '本机执行已停止，请核对头条草稿和发布结果',
} satisfies RunTexts

export const FAILURES = {
  noImageTool: ['IMAGE_INPUT_UNAVAILABLE', '未找到头条图片上传入口，未继续提交'],
  pickerChanged: ['IMAGE_INPUT_CHANGED', '头条上传窗口已变化，已停止提交'],
  imageRefused: ['IMAGE_UPLOAD_FAILED', '头条返回图片上传失败，未继续提交'],
  imageNotPlaced: ['IMAGE_UPLOAD_FAILED', '头条正文图片尚未完成上传和插入，未继续提交'],
  imageKeysChanged: ['IMAGE_IDENTITY_CHANGED', '头条已上传配图的身份或顺序发生变化，未继续提交'],
  contentDiffers: ['CONTENT_MISMATCH', '头条标题或正文与快照不一致，未进入发布确认'],
  coverUnclear: ['COVER_UPLOAD_FAILED', '头条封面入口不明确或上传失败，未继续提交'],
  coverRefused: ['COVER_UPLOAD_FAILED', '头条封面图片上传失败，未继续提交'],
  coverNotSet: ['COVER_UPLOAD_FAILED', '头条封面尚未完成自动设置，未继续提交'],
  coverNotPinned: ['COVER_UPLOAD_FAILED', '头条封面身份未能固定，未继续提交'],
  optionsNotSet: [
    'OPTIONS_UNCONFIRMED',
    '未能将头条广告、微头条或首发选项设置为 VYR 授权状态，未继续提交',
  ],
  optionsNotKept: ['OPTIONS_UNCONFIRMED', '头条广告、微头条或首发选项核对超时，未继续提交'],
  foreignPost: ['REVIEW_REQUIRED', '未确认此文章来自当前人工发布流程，请核对平台结果'],
  postMissing: [
    'PUBLIC_RESULT_UNAVAILABLE',
    '头条已发出提交操作，但公开链接显示内容不存在；请核对平台作品，不会再次提交',
  ],
} as const satisfies Record<string, Failure>

/** By the reason that the page or the window gives. Only these labels ever reach a message. */
type Labels = ReadonlyMap<string | undefined, string>

export const FILL_MESSAGES: Labels = new Map([
  ['title', '头条标题没有写进去'],
  ['body', '头条正文填写后未能确认完整内容'],
  ['not-empty', TOUTIAO_TEXTS.draftNotEmpty],
])

export const FOCUS_LABELS: Labels = new Map([
  ['window-unfocused', '窗口未聚焦'],
  ['document-unfocused', '页面未聚焦'],
  ['field-unfocused', '字段未聚焦'],
  ['editor-missing', '编辑区未就绪'],
  ['editor-ambiguous', '编辑区不唯一'],
  ['field-not-editable', '字段不可编辑'],
  ['modal-open', '弹窗尚未关闭'],
  ['assistant-open', '创作助手面板尚未关闭'],
  ['field-hidden', '字段被隐藏或裁剪'],
  ['obscured', '未找到可安全点击的编辑点'],
  ['outside-window', '编辑区不在窗口内'],
  ['layout-changed', '窗口布局已变化'],
])

export const SLOT_LABELS: Labels = new Map([
  ['native-focus', '窗口焦点'],
  ['marker-target', '标记点击位置'],
  ['marker-caret', '标记起点'],
  ['marker-selection', '标记选区'],
  ['marker-selection-changed', '选区回读变化'],
  ['marker-delete', '标记删除回读'],
  ['marker-click', '标记点击读回不稳定'],
  ['marker-click-focus', '点击后正文未聚焦'],
  ['marker-click-range', '点击后旧选区未折叠'],
  ['marker-click-outside', '点击后光标未进入标记段落'],
  ['marker-collapse', '旧选区未能通过方向键折叠'],
  ['marker-collapse-focus', '旧选区不在可操作的正文内'],
  ['marker-editor', '编辑器或标记未就绪'],
  ['marker-ambiguous', '标记不唯一'],
  ['marker-paragraph', '标记不在独立段落'],
  ['marker-text', '标记段落有其他文本'],
  ['marker-rich', '标记段落含非文本节点'],
  ['marker-layout', '窗口布局变化'],
  ['marker-outside', '标记不在可见区域'],
  ['marker-obscured', '标记首字被遮挡'],
  ['marker-control', '标记首字命中其他控件'],
  ['field-hidden', '编辑器不可见'],
  ['field-not-editable', '编辑器禁止输入'],
  ['modal-open', '平台弹层未关闭'],
  ['assistant-open', '创作助手未关闭'],
])

export const DELIVERY_LABELS: Labels = new Map([
  ['ambiguous-local-upload', '图片窗口出现多个上传入口'],
  ['foreign-frame', '图片上传页面已变化'],
  ['unexpected-input', '上传控件不是图片输入框'],
  ['chooser-not-opened', '未找到本地图片上传控件'],
])

export const CONFIRM_LABELS: Labels = new Map([
  ['inactive-picker', '本轮上传状态未接续'],
  ['multiple-pickers', '存在多个图片面板'],
  ['upload-pending', '平台仍显示处理中'],
  ['preview-unavailable', '未读到已加载预览'],
  ['preview-ambiguous', '预览数量不唯一'],
  ['selected-preview-changed', '所选预览变化'],
  ['confirm-sent', '已点击确认但正文未接收'],
  ['confirm-missing', '未找到确认按钮'],
  ['confirm-ambiguous', '确认按钮不唯一'],
  ['confirm-blocked', '确认按钮点击未命中'],
])

export const WITHHELD_LABELS: Labels = new Map([
  ['rejected', '审核未通过'],
  ['private', '仅我可见'],
])
