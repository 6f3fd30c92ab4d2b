import type { DouyinShare } from '../../../../contracts/media/douyin-share.ts'
import { ensure } from '../../../../contracts/readers.ts'
import { CONTROL_OR_DELETE } from '../../../../contracts/text-rules.ts'
import { newRequestId } from '../../../../domain/request-id.ts'
import { toggleGroupSelection } from '../../../../ui/lists/group-selection.ts'
import type { Tone } from '../../../../ui/status/Chip.tsx'

export const CAPTION_MAX = 1000
export const HASHTAGS_MAX = 5
export const HASHTAG_MAX = 30
export const IMAGES_MAX = 30

export const SHARE_STATUSES: Record<DouyinShare['status'], { label: string; tone: Tone }> = {
  pending: { label: '待扫码/发布', tone: 'info' },
  published: { label: '已发布', tone: 'success' },
  expired: { label: '二维码已过期', tone: 'warning' },
  cancelled: { label: '已取消', tone: 'neutral' },
}

export interface ShareContent {
  title: string
  hashtags: string[]
  /** In the order in which they were chosen. */
  imageIds: string[]
}

export function newDouyinShareRequestId(): string {
  return `dysreq_${newRequestId().replaceAll('-', '')}`
}

export function isSameShare(one: ShareContent, other: ShareContent): boolean {
  const parts = ({ title, hashtags, imageIds }: ShareContent) => [title, hashtags, imageIds]
  return JSON.stringify(parts(one)) === JSON.stringify(parts(other))
}

/** By code points, so that an emoji is one character and is never cut in half. */
export function countCharacters(text: string): number {
  return Array.from(text).length
}

export function cutCharacters(text: string, max: number): string {
  return Array.from(text).slice(0, max).join('')
}

export function cleanHashtag(typed: string): string {
  return typed.replace(new RegExp(CONTROL_OR_DELETE, 'gu'), '').replace(/[#\s]/gu, '')
}

/** Throws the limit that stands in the way. */
export function withHashtag(hashtags: string[], tag: string): string[] {
  ensure(countCharacters(tag) <= HASHTAG_MAX, `单个话题标签不能超过 ${HASHTAG_MAX} 字`)
  if (hashtags.includes(tag)) return hashtags
  ensure(hashtags.length < HASHTAGS_MAX, `最多添加 ${HASHTAGS_MAX} 个话题标签`)
  return [...hashtags, tag]
}

/** Throws the limit that stands in the way. */
export function toggleImage(imageIds: string[], id: string): string[] {
  const next = toggleGroupSelection(imageIds, [id])
  ensure(next.length > 0, '至少需要保留 1 张成品图片')
  ensure(next.length <= IMAGES_MAX, '单次最多选择 30 张图片')
  return next
}

export function shareTimeLeft(expiresAt: string, now: number): string {
  const seconds = Math.max(0, Math.floor((Date.parse(expiresAt) - now) / 1000) || 0)
  return [Math.floor(seconds / 60), seconds % 60]
    .map((part) => String(part).padStart(2, '0'))
    .join(':')
}
