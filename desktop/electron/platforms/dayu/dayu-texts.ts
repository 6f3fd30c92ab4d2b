import type { Failure } from '../kit/adapter-run.ts'
import type { StagedTexts } from '../kit/staged/staged-platform.ts'

export const DAYU_TEXTS: StagedTexts = {
  editorNotFound: '未找到大鱼号标题和正文，请检查登录或页面变化',
  editorAmbiguous: '发现多个大鱼号标题或正文区域，未填写任何内容',
  firstGuard: '未能建立大鱼号发布核对，请关闭窗口重试',
  clearRefused: '大鱼号草稿未能清空，未继续填写',
  draftNotEmpty: '大鱼号草稿仍在恢复旧内容，未继续填写',
  fillRefused: '大鱼号编辑器未接受标题或正文',
  contentDiffers: '大鱼号标题或正文与快照不一致，未进入发布确认',
  notDeclared: '未读回大鱼号 AI 内容声明',
  secondGuard: '大鱼号页面已变化，未能完成发布核对',
  submissionAuthRequired: '未获得有效提交授权，未点击大鱼号发布按钮',
  finalGuard: '大鱼号页面已变化，未允许正式提交',
  submitAmbiguous: '发现多个大鱼号发布按钮，未自动点击',
  submitTargetUnavailable: '大鱼号发布目标已变化，未重试点击',
  publicationUnconfirmed:
    '尚未核对到标题和正文一致的大鱼号公开文章；平台待审核或提交结果不明时不会记为发布成功',
  timeout: '大鱼号操作等待已超时，请核对平台结果后处理任务',
  stopped: '本机执行已停止，请核对大鱼号草稿和发布结果',
}

export const FAILURES = {
  noImageInput: ['IMAGE_UPLOAD_UNSUPPORTED', '大鱼号图片面板没有提供唯一的原生上传入口'],
  imageRefused: ['IMAGE_UPLOAD_FAILED', '大鱼号正文配图上传失败，未继续提交'],
  imageNotPlaced: ['IMAGE_UPLOAD_UNSUPPORTED', '大鱼号图片弹窗未完成配图上传或插入'],
  imagesChanged: ['IMAGE_IDENTITY_CHANGED', '大鱼号已上传配图的身份或顺序发生变化，未继续提交'],
  coverModeNotSet: ['COVER_UNSUPPORTED', '大鱼号封面模式未完成切换，请核对保留的页面'],
  noCoverEntry: ['COVER_UNSUPPORTED', '未找到明确的大鱼号单封面入口'],
  coverEntryChanged: ['COVER_UNSUPPORTED', '大鱼号封面入口已变化，未继续提交'],
  noCoverInput: ['COVER_UNSUPPORTED', '大鱼号封面未提供唯一的原生上传入口'],
  coverRefused: ['COVER_UPLOAD_FAILED', '大鱼号封面上传失败，未继续提交'],
  coverNotApplied: ['COVER_UPLOAD_FAILED', '大鱼号封面上传后未完成应用'],
} as const satisfies Record<string, Failure>
