/** What the dialogs for images and for covers have in common. */
import { all } from '../../../page/elements.ts'
import { allVisible } from '../../../page/visibility.ts'
import { isLoaded, sourceOf } from '../../kit/page/images.ts'
import { SHOWN, wordsOf } from '../../kit/page/page-basics.ts'

export const IMAGE_DIALOG = '.article-material-image-dialog'
export const PRESSABLE = 'button,[role="button"],a'
export const AMBIGUOUS_UPLOAD = 'ambiguous-local-upload'

export function fileInputs(scope: Element): HTMLInputElement[] {
  return all<HTMLInputElement>(scope, 'input[type="file"]:enabled').filter(
    ({ accept }) => !accept || /image|png|jpe?g|webp/iu.test(accept),
  )
}

export function hasFailed(scope: Element): boolean {
  return /上传失败|图片处理失败/u.test(wordsOf(scope))
}

export function isBusy(scope: Element): boolean {
  const signs = allVisible(scope, '[class*="uploading"],[role="progressbar"]', SHOWN)
  return signs.length > 0 || /上传中|正在上传/u.test(wordsOf(scope))
}

/** The visible, loaded images whose source passes the test. */
export function picturesIn(scope: ParentNode, source = /^(?:https|blob):/u): HTMLImageElement[] {
  return allVisible<HTMLImageElement>(scope, 'img', SHOWN).filter(
    (image) => isLoaded(image) && source.test(sourceOf(image)),
  )
}
