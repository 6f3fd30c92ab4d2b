import { canonicalText } from '../../../page/page-text.ts'
import { areImageKeys } from '../../kit/image-keys.ts'
import { sameList } from '../../kit/lists.ts'
import { douyinImageKey } from '../douyin-addresses.ts'
import type { DouyinSpec, WorkCheck } from '../douyin-commands.ts'
import { findForm, valueOf } from './douyin-fields.ts'
import { memory } from './douyin-memory.ts'
import { selectedMusic } from './douyin-music.ts'
import { uploadedImages, uploadedVideo } from './douyin-uploads.ts'

/** Whether the form holds exactly the task's work. */
export function checkWork(spec: DouyinSpec): WorkCheck {
  const form = findForm()
  if (!form) return { ready: false, matches: false }
  const isVideo = spec.mediaKind === 'video'
  const [title, caption] = [canonicalText(spec.title), canonicalText(spec.caption)]
  const titleMatches = title !== '' && valueOf(form.title) === title
  const textMatches = (isVideo || caption !== '') && valueOf(form.body) === caption
  const media = isVideo ? checkVideo(spec) : checkNote(spec)
  const matches = titleMatches && textMatches && media.imagesMatch && media.musicMatches
  return { ready: true, titleMatches, textMatches, ...media, matches }
}

function checkVideo({ requireCustomCover }: DouyinSpec) {
  const videoMatches = uploadedVideo().uploaded
  const coverMatches = !requireCustomCover || memory().__vyrDouyinCoverApplied === true
  return {
    videoMatches,
    coverMatches,
    imagesMatch: videoMatches && coverMatches,
    musicMatches: true,
    uploadedCount: videoMatches ? 1 : 0,
  }
}

function checkNote({ imageCount, imageKeys, musicMode = 'none' }: DouyinSpec) {
  const shown = uploadedImages()
  const expected = imageKeys.map((key) => douyinImageKey(key, location.href))
  const arePinned = imageCount > 0 && areImageKeys(expected, imageCount)
  return {
    imagesMatch:
      arePinned && sameList(shown.imageKeys, expected) && !shown.pending && !shown.failed,
    musicMatches: musicMode === 'none' || selectedMusic().selected,
    uploadedCount: shown.count,
  }
}
