/** Host and page code judge a cover alike. */
import { areImageKeys } from '../kit/image-keys.ts'
import { sameList } from '../kit/lists.ts'
import type { CoverState, ToutiaoSpec } from './toutiao-commands.ts'

type ShownCover = Partial<Pick<CoverState, 'ready' | 'mode' | 'keys'>>

/** One image in the mode for one, or three in the mode for three. */
export function isPictureCover({ ready, mode, keys }: ShownCover): boolean {
  if (ready !== true) return false
  return mode === '单图' ? areImageKeys(keys, 1) : mode === '三图' && areImageKeys(keys, 3)
}

/** Whether the cover is the body's first image, or its first three in their order. */
export function showsFirstImages(cover: ShownCover, imageKeys: readonly string[] = []): boolean {
  return isPictureCover(cover) && sameList(cover.keys, imageKeys.slice(0, cover.keys?.length))
}

export function matchesExpectedCover(
  cover: ShownCover,
  expected: Pick<ToutiaoSpec, 'allowNoCover' | 'coverKeys' | 'coverMode'>,
): boolean {
  const { allowNoCover, coverKeys, coverMode } = expected
  if (allowNoCover) return cover.ready === true
  return isPictureCover(cover) && cover.mode === coverMode && sameList(cover.keys, coverKeys)
}
