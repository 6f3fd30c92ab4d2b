import { formatBytes } from '../../../domain/text/format-bytes.ts'
import type { Capacity } from '../storage/capacity.ts'
import type { StagedVideoWording } from '../../../features/videos/upload/StagedVideoForm.tsx'

export const LIBRARY_UPLOAD: StagedVideoWording = {
  heading: '准备上传视频',
  facts: 'labelled',
  drop: '取消选择',
  poster: '自动截取封面预览',
  noPoster: '未能自动截取首帧，可上传后绑定相册封面',
  title: { label: '视频标题', max: 200 },
  description: { label: '视频简介（选填）', max: 2000 },
  transferring: '正在上传视频内容…',
  submit: '开始上传',
  waiting: '确认中…',
}

export function describeVideoCapacity(capacity: Capacity): string {
  const { usedFiles, maxFiles, liveVideos, softDeletedCount, reclaimableCount } = capacity
  const bytes = `${formatBytes(capacity.usedBytes)} / ${formatBytes(capacity.maxBytes)}`
  let text = `视频存储配额 ${bytes} · ${usedFiles}/${maxFiles} 个文件 · ${liveVideos} 个在库`
  if (softDeletedCount > 0) text += ` · 软删除 ${softDeletedCount} 个`
  if (reclaimableCount > 0) {
    const estimate = formatBytes(capacity.reclaimableBytesEstimate)
    text += `（约 ${reclaimableCount} 个可物理回收，估 ${estimate}；引用保留 ${capacity.retainedSoftDeletedCount}）`
  }
  return text
}
