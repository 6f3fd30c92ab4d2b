import type { Failure } from '../kit/adapter-run.ts'
import type { RunTexts } from '../kit/run-texts.ts'
import type { Blocker } from './sohu-commands.ts'

export const SOHU_TEXTS = {
  editorNotFound: '未找到唯一可编辑的搜狐正文，请检查登录或页面版本',
  editorAmbiguous: '发现多个搜狐编辑区域，未填写任何内容',
  draftNotEmpty: '搜狐打开了已有内容的草稿，已停止填写以保留原文',
  firstGuard: '未能建立搜狐发布核对，请关闭窗口重试',
  secondGuard: '搜狐页面已变化，未能完成发布核对',
  finalGuard: '搜狐最终发布核对未能建立',
  submissionAuthRequired: '客户端尚未提供最终发布授权',
  stepsExceeded: '搜狐发布确认步骤发生变化，已停止重复操作',
  submitTargetUnavailable: '搜狐最终发布按钮或正文已变化，未点击发布',
  publicationUnconfirmed: '尚未核对到搜狐公开全文，请到平台确认审核和发布结果',
  timeout: '搜狐操作等待已超时，请核对平台结果后处理任务',
  stopped: '本机执行已停止，请核对搜狐草稿和发布结果',
} satisfies RunTexts

export const FILL_TEXTS = {
  fillRefused: '搜狐编辑器未接受正文',
  fillIncomplete: '搜狐标题或配图位置不完整',
}

export const FOREIGN_POST = '未确认此文章来自当前人工发布流程，请核对平台结果'

export const DRAFT_NOTICE = {
  title: '正文与配图已填好',
  text: (imageCount: number) =>
    `标题、正文与 ${imageCount} 张配图已填写并核对。请检查当前页面；本次未将任务记为发布成功。`,
}

export const BLOCKER_FAILURES: Record<Blocker, Failure> = {
  'account-review-rejected': [
    'ACCOUNT_REVIEW_REQUIRED',
    '搜狐号入驻审核未通过，暂时不能发布文章。请在搜狐修改注册信息，按页面要求补充规范的《搜狐号入驻授权书》并重新提交审核；其他发布任务会继续',
  ],
  'real-name-required': [
    'REALNAME_REQUIRED',
    '搜狐账号尚未完成实名认证，暂时不能发布文章；请先在搜狐完成实名认证，其他发布任务会继续',
  ],
  'account-setup-required': [
    'ACCOUNT_SETUP_REQUIRED',
    '搜狐图片上传提示“请完善入驻信息再上传”。请在搜狐检查当前账号与入驻资料，再手动继续；其他任务会继续',
  ],
  'unsupported-content-type': [
    'CONTENT_TYPE_UNSUPPORTED',
    '搜狐当前打开的是动态编辑器，未填写文章；请从平台文章入口重试',
  ],
  'page-not-found': [
    'EDITOR_PAGE_NOT_FOUND',
    '搜狐文章页面不存在或已失效，未填写内容；请核对平台入口',
  ],
}

export const FAILURES = {
  verification: [
    'VERIFICATION_REQUIRED',
    '搜狐要求完成安全验证，未能在等待时间内完成；请在搜狐窗口完成验证后重试，其他发布任务会继续',
  ],
  login: ['LOGIN_REQUIRED', '请先在搜狐公众平台登录目标账号，登录后重试发布'],
  noImageEntry: ['IMAGE_DIALOG_UNAVAILABLE', '搜狐正文图片入口无法识别，请核对编辑器版本'],
  noImageInput: ['IMAGE_INPUT_UNAVAILABLE', '搜狐正文图片面板未提供唯一的原生上传入口'],
  imageNotConfirmed: ['IMAGE_INSERT_FAILED', '搜狐正文配图未上传完成或无法确认插入'],
  imageNotAtMarker: [
    'IMAGE_POSITION_UNCONFIRMED',
    '搜狐配图未能核对到原定位置；已保留正文，请检查草稿',
  ],
  imageNotShown: ['IMAGE_UPLOAD_FAILED', '搜狐正文图片尚未上传完成，请核对平台草稿'],
  contentDiffers: ['CONTENT_MISMATCH', '搜狐正文、格式或配图与快照不一致'],
  imageKeysMissing: ['CONTENT_MISMATCH', '搜狐配图标识未完整保存，未进入发布确认'],
  draftChanged: ['CONTENT_MISMATCH', '草稿填写后正文或配图发生变化，请检查当前页面'],
  coverNotChosen: [
    'COVER_SELECTION_FAILED',
    '搜狐封面未能从正文配图中选定。请在当前页面的“封面”处检查图片，再回到 VYR 重试',
  ],
  noCoverInput: ['COVER_INPUT_UNAVAILABLE', '搜狐封面面板未提供唯一的原生上传入口'],
  coverNotUploaded: ['COVER_UPLOAD_FAILED', '搜狐封面图片尚未上传完成'],
  coverNotApplied: ['COVER_UPLOAD_FAILED', '搜狐封面图片尚未应用到文章'],
} satisfies Record<string, Failure>
