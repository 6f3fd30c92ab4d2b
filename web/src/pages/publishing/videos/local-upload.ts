import { DOUYIN_DESCRIPTION_MAX, DOUYIN_TITLE_MAX } from '../../../domain/publishing-options.ts'
import { cutText } from '../../../domain/text/cut-text.ts'
import { withoutExtension } from '../../../domain/videos.ts'
import type { StagedVideoWording } from '../../../features/videos/upload/StagedVideoForm.tsx'

/** What differs when a client uploads a video in order to publish it. */

const POSTER_MAX_BYTES = 2 * 1024 * 1024

export const LOCAL_UPLOAD = {
  titleOf: (filename: string) =>
    cutText(withoutExtension(filename).trim() || filename, DOUYIN_TITLE_MAX),
  refusedText: '仅支持 MP4 或 WebM 视频且不超过 500 MiB',
  cancelledText: '已取消本地视频上传',
}

export const LOCAL_UPLOAD_WORDING: StagedVideoWording = {
  heading: '上传本地视频至企业视频库',
  facts: 'plain',
  drop: '取消',
  poster: '自动首帧封面',
  noPoster: '自动截取首帧预览',
  title: { label: `抖音作品标题（1～${DOUYIN_TITLE_MAX} 字）`, max: DOUYIN_TITLE_MAX },
  description: { label: '作品描述与 #话题（选填）', max: DOUYIN_DESCRIPTION_MAX },
  transferring: '正在上传视频…',
  submit: '上传并继续配置发布',
  waiting: '保存中…',
}

/** The poster as it travels inside the completion. One that is too large or unreadable is none. */
export async function readPosterDataUrl(poster: File | null): Promise<string | undefined> {
  if (!poster || poster.size > POSTER_MAX_BYTES) return undefined
  const reader = new FileReader()
  return new Promise((resolve) => {
    reader.addEventListener('loadend', () =>
      resolve(typeof reader.result === 'string' ? reader.result : undefined),
    )
    reader.readAsDataURL(poster)
  })
}
