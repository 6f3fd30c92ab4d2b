import type { Failure } from '../kit/adapter-run.ts'
import type { PickerTexts } from '../kit/staged/picker-steps.ts'

export const BILIBILI_TEXTS: PickerTexts = {
  editorNotFound: '未找到专栏标题和正文，请检查登录或页面变化',
  editorAmbiguous: '发现多个专栏标题或正文区域，未填写任何内容',
  firstGuard: '未能建立专栏发布核对，请关闭窗口重试',
  clearRefused: 'B站专栏草稿未能清空，未继续填写',
  draftNotEmpty: 'B站专栏草稿仍在恢复旧内容，未继续填写',
  fillRefused: '专栏编辑器未接受标题或正文',
  noImageEntry: 'B站专栏图片或封面入口未识别，已停止自动提交',
  fileNotDelivered: 'B站专栏未能把图片交付给唯一的原生上传控件，已停止自动提交',
  uploadPageChanged: 'B站专栏上传页面已变化，已停止自动提交',
  imageRefused: 'B站专栏图片上传失败，未继续提交',
  imageNotPlaced: 'B站专栏图片尚未完成上传和正文插入，未继续提交',
  contentDiffers: 'B站专栏标题或正文与快照不一致，未进入发布确认',
  imageKeysMissing: 'B站专栏正文图片快照不完整，未进入发布确认',
  coverRefused: 'B站专栏封面上传失败，未继续提交',
  notDeclared: '未读回B站专栏 AI 内容声明',
  secondGuard: '专栏页面已变化，未能完成发布核对',
  submissionAuthRequired: '未获得有效提交授权，未点击B站专栏发布按钮',
  finalGuard: 'B站专栏页面已变化，未允许正式提交',
  submitAmbiguous: '发现多个B站专栏发布按钮，未自动点击',
  submitTargetUnavailable: 'B站专栏发布目标已变化，未重试点击',
  reviewRejected: 'B站专栏本篇审核未通过，请查看平台原因；不会重复投稿',
  publicationUnconfirmed:
    '尚未核对到标题和正文一致的B站专栏公开文章；平台待审核或提交结果不明时不会记为发布成功',
  timeout: '专栏操作等待已超时，请核对平台结果后处理任务',
  stopped: '本机执行已停止，请核对专栏草稿和发布结果',
}

export const FAILURES = {
  topicsUnreadable: ['TOPICS_UNAVAILABLE', 'B站专栏话题控件无法核对，未继续提交'],
  severalCoverAreas: ['COVER_UNAVAILABLE', 'B站专栏封面区域不唯一，未继续提交'],
  coverSwitchedOff: ['COVER_UNAVAILABLE', 'B站自定义封面未能开启，请在发布设置中检查封面开关'],
} as const satisfies Record<string, Failure>

export function coverNotConfirmed(diagnostic: string): Failure {
  return [
    'COVER_UPLOAD_FAILED',
    `B站专栏封面未完成确认，请检查当前裁剪窗口或封面预览，再回到 VYR 重试。未提交发布（确认诊断：${diagnostic}）`,
  ]
}
