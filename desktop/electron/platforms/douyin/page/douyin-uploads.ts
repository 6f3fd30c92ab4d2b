/** How far the platform has come with the files. */
import { all, innermost, isLeaf, only } from '../../../page/elements.ts'
import { BUTTONS } from '../../kit/page/controls.ts'
import { sourceOf } from '../../kit/page/images.ts'
import { allWordsOf } from '../../kit/page/page-basics.ts'
import { douyinImageKey } from '../douyin-addresses.ts'
import type { ImageUploads, VideoUpload } from '../douyin-commands.ts'
import { classOf, classWith, find, MODAL, SHEET_CONTENT } from './douyin-search.ts'

const PROGRESS_BAR = '[role="progressbar"]'
const DECORATION = /avat[ae]r|preview-card|like-bg|preview-pause|music-icon|audio-icon|imgDel/iu
const CARDS = [
  '.semi-upload-file-card,[data-testid*="image-item"]',
  classWith('image-card', 'img-card', 'image-item', 'upload-card'),
].join(',')

/** One place of the gallery: its image's key, or what keeps it from having one. */
type Place = { key: string } | 'pending' | 'failed'

export function uploadedImages(): Required<ImageUploads> {
  const places = phonePreview() ?? uploadCards()
  const imageKeys = places.flatMap((place) => (typeof place === 'string' ? [] : place.key))
  return {
    count: imageKeys.length,
    pending: places.includes('pending'),
    failed: places.includes('failed'),
    imageKeys,
  }
}

export function uploadedVideo(): VideoUpload {
  const failures = find(classWith('progress-div', 'error', 'fail'), {
    outside: MODAL,
    saying: /上传失败|视频解析失败|转码失败/u,
  })
  if (failures.length > 0) return { uploaded: false, pending: false, failed: true }

  const progress = `${classWith('progress-div', 'upload-progress', 'progress-bar')},${PROGRESS_BAR}`
  const pending = find(progress, { outside: MODAL }).some(
    (bar) => bar.matches(PROGRESS_BAR) || /取消上传|上传中|正在上传|\d%/u.test(allWordsOf(bar)),
  )
  const offersReplacing = find(`[class*="long-card"] *,${BUTTONS},span,div`, {
    outside: `${MODAL},${SHEET_CONTENT}`,
    labels: ['重新上传', '更换视频', '替换视频'],
  }).some(isLeaf)
  const hasPreview = find<HTMLVideoElement>('video', { outside: MODAL }).some(
    (video) => video.currentSrc || video.src,
  )
  return { uploaded: (offersReplacing || hasPreview) && !pending, pending, failed: false }
}

/** Undefined on a page that shows its images in another way. */
function phonePreview(): Place[] | undefined {
  const inPhone = (selector: string) => `[class*="phone-screen"] :is(${selector})`
  const says = (selector: string, saying: RegExp) => find(inPhone(selector), { saying }).length > 0
  const notices: Place[] = []
  if (says(classWith('progress-container', 'cancel-'), /取消上传|上传中|\d%/u))
    notices.push('pending')
  if (says(classWith('error', 'fail'), /上传失败|重新上传|重试/u)) notices.push('failed')
  // The carousel goes round by copies of its ends.
  const slides = all(document, inPhone('.slick-slide:not(.slick-cloned)'))
  if (slides.length + notices.length === 0) return undefined
  return [...notices, ...slides.flatMap(readSlide)]
}

function readSlide(slide: Element): Place[] {
  const image = all<HTMLImageElement>(slide, 'img').find((one) => !DECORATION.test(classOf(one)))
  if (!image) return []
  const key = loadedKey(image)
  return [key ? { key } : 'pending']
}

function uploadCards(): Place[] {
  return innermost(find(CARDS, { outside: classWith('mycard', 'content-upload') })).flatMap(
    readCard,
  )
}

function readCard(card: Element): Place[] {
  const [names, text] = [classOf(card), allWordsOf(card)]
  if (/error|fail/iu.test(names) || /上传失败|重试/u.test(text)) return ['failed']
  const showsProgress = card.querySelector(`${PROGRESS_BAR},${classWith('loading')}`) !== null
  if (names.includes('loading') || text.includes('上传中') || showsProgress) return ['pending']
  const images = all<HTMLImageElement>(card, 'img')
  const key = only(images.map(loadedKey).filter(Boolean))
  if (key) return [{ key }]
  return images.length > 0 ? ['pending'] : []
}

function loadedKey(image: HTMLImageElement): string {
  return image.complete ? douyinImageKey(sourceOf(image), location.href) : ''
}
