import { publishFail } from '../../publishing/publishing-error.ts'
import type { Failure } from '../kit/adapter-run.ts'
import type { RunTexts } from '../kit/run-texts.ts'
import { kindLabel, type MediaKind } from './douyin-commands.ts'

/** For the steps that have no run at hand. */
export function douyinFail([code, message]: Failure): never {
  publishFail(`DYC_${code}`, message)
}

export function douyinTexts(kind: MediaKind): RunTexts {
  const label = kindLabel(kind)
  const timeout = `${label}操作等待已超时，请核对创作者后台结果后再处理任务`
  return {
    editorNotFound: `未找到${label}上传入口或编辑器，请检查登录状态或页面改版`,
    editorAmbiguous: `发现多个${label}编辑区域，未填写任何内容`,
    draftNotEmpty: `${label}页面存在已有草稿或素材，已停止操作以保留原内容`,
    firstGuard: `未能建立${label}发布核对，请关闭窗口后重试`,
    secondGuard: `${label}页面已变化，未能完成发布前核对`,
    finalGuard: `${label}最终发布核对未能建立`,
    submissionAuthRequired: '客户端尚未提供最终发布授权',
    stepsExceeded: `${label}发布确认步骤发生变化，已停止重复点击`,
    submitTargetUnavailable: `${label}最终发布按钮或正文已变化，未点击发布`,
    publicationUnconfirmed: timeout,
    timeout,
    stopped: `本机执行已停止，请核对${label}草稿和发布结果`,
  }
}

/** The failures of the steps that notes and videos have in common. */
export function workFailures(kind: MediaKind) {
  const label = kindLabel(kind)
  return {
    noForm: ['EDITOR_NOT_FOUND', `上传素材后未出现${label}标题与作品描述输入框`],
    severalForms: ['EDITOR_AMBIGUOUS', `发现多个${label}标题或正文输入框，未继续填写`],
    fillRefused: ['FILL_FAILED', `${label}编辑器未接受标题或作品描述，未继续操作`],
    contentDiffers: [
      'CONTENT_MISMATCH',
      `${label}标题、作品描述或素材与任务快照不一致，未进入发布确认`,
    ],
    filledDraftDiffers: [
      'CONTENT_MISMATCH',
      '草稿填写后标题、作品描述或素材发生变化，请检查当前页面',
    ],
    notDeclared: [
      'AI_DECLARATION_REQUIRED',
      `未能勾选${label} AI 生成声明，请在窗口中核对声明后重试`,
    ],
    foreignWork: ['REVIEW_REQUIRED', `未确认此${label}作品来自当前发布流程，请核对平台结果`],
  } as const satisfies Record<string, Failure>
}

export const CONTENT_FAILURES = {
  textOnly: ['IMAGES_REQUIRED', '抖音图文不支持仅发文字，请使用含 1～20 张配图的文章'],
  noImages: ['IMAGES_REQUIRED', '抖音图文需要 1～20 张配图，请修改来源文章后重新创建任务'],
  gifImage: [
    'IMAGE_FORMAT_UNSUPPORTED',
    '抖音图文不支持 GIF 格式配图，请更换为 PNG、JPEG 或 WebP 图片',
  ],
  noText: ['CONTENT_INVALID', '抖音图文正文须包含可见文字'],
  noteTitle: ['TITLE_INVALID', '抖音图文标题须包含可见文字，请修改来源文章后重新创建任务'],
  videoTitle: ['TITLE_INVALID', '抖音视频标题须包含可见文字，长度须为 1～30 个字符'],
} as const satisfies Record<string, Failure>

export const UPLOAD_FAILURES = {
  oldImages: ['DRAFT_NOT_EMPTY', '抖音图文编辑器存在原有配图，已停止上传以保留原草稿'],
  imagesRefused: ['IMAGE_UPLOAD_FAILED', '抖音图文配图上传失败或数量异常，已停止继续操作'],
  imagesUnnamed: ['IMAGE_UPLOAD_FAILED', '抖音图文配图标识未完整读回，已停止继续操作'],
  imagesLate: ['IMAGE_UPLOAD_FAILED', '抖音图文配图等待上传完成超时，请检查网络或图片格式'],
  oldVideo: ['DRAFT_NOT_EMPTY', '抖音视频编辑页存在原有视频素材，已停止上传以保留原草稿'],
  videoRefused: ['VIDEO_UPLOAD_FAILED', '抖音视频上传或转码失败，请检查视频编码后重试'],
  videoLate: ['VIDEO_UPLOAD_FAILED', '抖音视频等待上传完成超时，请检查网络或视频大小'],
  noCoverForm: ['EDITOR_NOT_FOUND', '上传视频后未出现抖音视频表单与封面区域'],
} as const satisfies Record<string, Failure>
