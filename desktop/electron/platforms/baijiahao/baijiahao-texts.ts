import type { Failure } from '../kit/adapter-run.ts'
import type { PickerTexts } from '../kit/staged/picker-steps.ts'

export const BAIJIAHAO_TEXTS: PickerTexts = {
  editorNotFound: '未找到百家号标题和正文，请检查登录或页面变化',
  editorAmbiguous: '发现多个百家号标题或正文区域，未填写任何内容',
  firstGuard: '未能建立百家号发布核对，请关闭窗口重试',
  clearRefused: '百家号草稿未能清空，未继续填写',
  draftNotEmpty: '百家号草稿仍在恢复旧内容，未继续填写',
  fillRefused: '百家号编辑器未接受标题或正文',
  noImageEntry: '百家号图片或封面入口未识别，已停止自动提交',
  fileNotDelivered: '百家号未能把图片交付给唯一的原生上传控件，已停止自动提交',
  uploadPageChanged: '百家号上传页面已变化，已停止自动提交',
  imageRefused: '百家号图片上传失败，未继续提交',
  imageNotPlaced: '百家号图片尚未完成上传和正文插入，未继续提交',
  contentDiffers: '百家号标题或正文与快照不一致，未进入发布确认',
  imageKeysMissing: '百家号正文图片快照不完整，未进入发布确认',
  coverRefused: '百家号封面上传失败，未继续提交',
  notDeclared: '未读回百家号 AI 内容声明',
  secondGuard: '百家号页面已变化，未能完成发布核对',
  submissionAuthRequired: '未获得有效提交授权，未点击百家号发布按钮',
  finalGuard: '百家号页面已变化，未允许正式提交',
  submitAmbiguous: '发现多个百家号发布按钮，未自动点击',
  submitTargetUnavailable: '百家号发布目标已变化，未重试点击',
  reviewRejected: '百家号本篇审核未通过，请查看平台原因；不会重复投稿',
  publicationUnconfirmed:
    '尚未核对到标题和正文一致的百家号公开文章；平台待审核或提交结果不明时不会记为发布成功',
  timeout: '百家号操作等待已超时，请核对平台结果后处理任务',
  stopped: '本机执行已停止，请核对百家号草稿和发布结果',
}

export const FAILURES = {
  noCoverArea: ['COVER_UNAVAILABLE', '百家号封面区域未唯一识别，未继续提交'],
  noBodyCoverEntry: ['COVER_UNAVAILABLE', '百家号正文选封面入口未识别，已保留草稿'],
  cropPending: [
    'COVER_CROP_PENDING',
    '百家号封面裁剪在一次重试后仍未完成，已保留草稿；请等待平台裁剪完成后人工确认封面',
  ],
  coverNotShown: ['COVER_UPLOAD_FAILED', '百家号封面未读回本次上传图片，未继续提交'],
} as const satisfies Record<string, Failure>
