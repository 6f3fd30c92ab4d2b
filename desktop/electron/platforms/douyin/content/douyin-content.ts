import type { ClaimedArticle } from '../../../publishing/adapter-contract.ts'
import type {
  ImageSlot,
  LoadedImage,
  PreparedContent,
} from '../../../publishing/content/prepared-content.ts'
import { preparePublishingContent } from '../../../publishing/content/publishing-content.ts'
import {
  loadPublishingImages,
  type ImageLoadOptions,
} from '../../../publishing/content/publishing-images.ts'
import { normalizePublishingText } from '../../../publishing/content/publishing-text.ts'
import { PUBLISHING_PLATFORMS } from '../../../publishing/publishing-platforms.ts'
import type { PublicWork } from '../douyin-commands.ts'
import { CONTENT_FAILURES, douyinFail } from '../douyin-texts.ts'
import { douyinCaptionFromHtml } from './douyin-caption.ts'
import {
  isVisibleLine,
  MAX_CAPTION_LENGTH,
  readDouyinMusicSnapshot,
  readDouyinVideoSnapshot,
  type DouyinMusic,
  type DouyinVideo,
} from './douyin-claim.ts'

const MAX_VIDEO_TITLE_LENGTH = 30
const GIF_SOURCE = /^data:image\/gif[;,]|\.gif(?:[?#]|$)/iu

export interface NoteContent<Image = ImageSlot> extends PreparedContent<Image>, PublicWork {
  mediaKind: 'image'
  douyinMusic: DouyinMusic
}

export interface VideoContent extends PublicWork {
  mediaKind: 'video'
  video: DouyinVideo
}

/** Where a work's files come from. */
export type MediaSource = Omit<ImageLoadOptions, 'errorPrefix'>

/** An article that has a video becomes that video; any other a note of its images and its text. */
export function prepareDouyinContent(article: ClaimedArticle): NoteContent | VideoContent {
  const { douyinVideo } = readDouyinVideoSnapshot(article)
  return douyinVideo ? prepareVideo(article.title.trim(), douyinVideo) : prepareNote(article)
}

export async function loadDouyinImages(
  content: NoteContent,
  source: MediaSource,
): Promise<NoteContent<LoadedImage>> {
  const { images } = await loadPublishingImages(content, { ...source, errorPrefix: 'DYC' })
  // An address need not tell what the file is.
  if (images.some(({ mime }) => mime === 'image/gif')) douyinFail(CONTENT_FAILURES.gifImage)
  return { ...content, images }
}

function prepareVideo(title: string, video: DouyinVideo): VideoContent {
  if (!isVisibleLine(title, MAX_VIDEO_TITLE_LENGTH)) douyinFail(CONTENT_FAILURES.videoTitle)
  const caption = video.caption.replaceAll('\r\n', '\n').trim()
  const text = normalizePublishingText(caption) || normalizePublishingText(title)
  return { mediaKind: 'video', title, caption, text, video }
}

function prepareNote(article: ClaimedArticle): NoteContent {
  const { douyinMusic = { mode: 'none' } } = readDouyinMusicSnapshot(article)
  const content = preparePublishingContent(article, PUBLISHING_PLATFORMS.douyin)
  const { title, html, images } = content
  if (!normalizePublishingText(title)) douyinFail(CONTENT_FAILURES.noteTitle)
  if (images.length === 0) douyinFail(CONTENT_FAILURES.noImages)
  if (images.some(({ src }) => GIF_SOURCE.test(src))) douyinFail(CONTENT_FAILURES.gifImage)

  const caption = douyinCaptionFromHtml(html, images)
  const text = normalizePublishingText(caption)
  if (!text) douyinFail(CONTENT_FAILURES.noText)
  if (caption.length > MAX_CAPTION_LENGTH) {
    douyinFail([
      'CAPTION_TOO_LONG',
      `抖音图文作品描述最多 1000 个字符（当前 ${caption.length} 个），请精简正文后重试`,
    ])
  }
  return { ...content, mediaKind: 'image', caption, text, douyinMusic }
}
