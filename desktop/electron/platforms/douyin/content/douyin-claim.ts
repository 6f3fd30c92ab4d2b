/** What a claim says of a work's video and music. Checked before any page of the platform opens. */
import { hasExactKeys, isRecord, isText, isWellFormedText, isWhole, oneOf } from '#bridge/shapes.ts'
import { VIDEO_MAX_BYTES } from '#bridge/video-upload-channel.ts'
import {
  hasControlCharacters,
  normalizePublishingText,
} from '../../../publishing/content/publishing-text.ts'
import { publishFail } from '../../../publishing/publishing-error.ts'

export const MAX_CAPTION_LENGTH = 1000
export const VIDEO_UPLOAD_PATH = /^\/uploads\/videos\/[0-9a-f]{64}\.(?:mp4|webm)$/u

const COVER_UPLOAD_PATH = /^\/uploads\/[0-9a-f]{64}\.(?:png|jpg|webp)$/u
const MAX_KEYWORD_LENGTH = 40
const MAX_SIDE_PIXELS = 16_384

export type DouyinMusic =
  | { mode: 'none' }
  | { mode: 'recommended' }
  | { mode: 'search'; keyword: string }

/** A video of the service's library, as it was when the task was claimed. */
export interface DouyinVideo {
  version: 1
  videoId: string
  /** A path on the service, like `posterUrl`. */
  url: string
  mime: 'video/mp4' | 'video/webm'
  bytes: number
  /** Empty where the service doesn't know it. */
  sha256: string
  durationSec: number | null
  width: number | null
  height: number | null
  /** Empty for a video without a cover of its own. */
  posterUrl: string
  caption: string
}

interface ArticleMembers {
  douyinMusic?: unknown
  douyinVideo?: unknown
}

interface TaskMembers {
  platformKey?: unknown
  douyinMusic?: unknown
  douyinMediaKind?: unknown
}

const emptyOr = (form: RegExp) => (value: unknown) => value === '' || fits(form, value)
const nullOr = (min: number, max: number) => (value: unknown) =>
  value === null || isWhole(value, min, max)

const VIDEO_RULES: Record<keyof DouyinVideo, (value: unknown) => boolean> = {
  version: (value) => value === 1,
  videoId: (value) => isText(value, 1, 100) && !hasControlCharacters(value),
  url: (value) => fits(VIDEO_UPLOAD_PATH, value),
  mime: oneOf(['video/mp4', 'video/webm']),
  bytes: (value) => isWhole(value, 1, VIDEO_MAX_BYTES),
  sha256: emptyOr(/^[0-9a-f]{64}$/u),
  durationSec: nullOr(0, 86_400),
  width: nullOr(1, MAX_SIDE_PIXELS),
  height: nullOr(1, MAX_SIDE_PIXELS),
  posterUrl: emptyOr(COVER_UPLOAD_PATH),
  caption: (value) => isWellFormedText(value, MAX_CAPTION_LENGTH),
}

/** Without a task only the article is checked. */
export function readDouyinMusicSnapshot(
  article: ArticleMembers,
  task?: TaskMembers,
): { douyinMusic?: DouyinMusic } {
  if (article.douyinMusic === undefined && task?.douyinMusic === undefined) return {}
  if (task && task.platformKey !== 'douyin') refuse('非抖音任务不能携带抖音配乐快照')
  const douyinMusic = findChosenMusic(article.douyinMusic)
  if (!douyinMusic) refuse('抖音图文配乐快照无效，未打开平台')
  if (task && JSON.stringify(findChosenMusic(task.douyinMusic)) !== JSON.stringify(douyinMusic)) {
    refuse('抖音图文配乐领取快照不一致，未打开平台')
  }
  return { douyinMusic }
}

/** Without a task only the article is checked. */
export function readDouyinVideoSnapshot(
  { douyinVideo }: ArticleMembers,
  task?: TaskMembers,
): { douyinVideo?: DouyinVideo } {
  const isVideoTask = task?.douyinMediaKind === 'video'
  if (douyinVideo === undefined && !isVideoTask) return {}
  if (task && (task.platformKey !== 'douyin' || !isVideoTask)) {
    refuse('抖音视频任务类型快照不一致，未打开平台')
  }
  if (!isVideo(douyinVideo)) refuse('抖音视频发布快照无效，未打开平台')
  return { douyinVideo: { ...douyinVideo } }
}

/** One line with something to read in it. */
export function isVisibleLine(text: string, maxLength: number): boolean {
  return (
    isWellFormedText(text, maxLength) &&
    !hasControlCharacters(text) &&
    normalizePublishingText(text) !== ''
  )
}

/** A claim without music carries no snapshot at all, so the mode "none" is no valid one. */
function findChosenMusic(value: unknown): DouyinMusic | undefined {
  if (!isRecord(value)) return undefined
  const { mode, keyword } = value
  if (mode === 'recommended') return hasExactKeys(value, ['mode']) ? { mode } : undefined
  const isSearch =
    mode === 'search' &&
    hasExactKeys(value, ['mode', 'keyword']) &&
    typeof keyword === 'string' &&
    !hasControlCharacters(keyword) &&
    isVisibleLine(keyword.trim(), MAX_KEYWORD_LENGTH)
  return isSearch ? { mode, keyword: keyword.trim() } : undefined
}

function isVideo(value: unknown): value is DouyinVideo {
  return (
    isRecord(value) &&
    hasExactKeys(value, Object.keys(VIDEO_RULES)) &&
    Object.entries(VIDEO_RULES).every(([name, holds]) => holds(value[name]))
  )
}

function fits(form: RegExp, value: unknown): boolean {
  return typeof value === 'string' && form.test(value)
}

function refuse(message: string): never {
  publishFail('INVALID_SERVER_RESPONSE', message)
}
