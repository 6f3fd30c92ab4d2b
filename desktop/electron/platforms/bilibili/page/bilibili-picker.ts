import { all, innermost, only } from '../../../page/elements.ts'
import { allVisible } from '../../../page/visibility.ts'
import { findPressable } from '../../kit/page/controls.ts'
import { backgroundAddress, sourceOf } from '../../kit/page/images.ts'
import { SHOWN, wordsOf } from '../../kit/page/page-basics.ts'
import { labelledImageButtons, previewsIn } from '../../kit/staged/page/upload-controls.ts'
import { unconfirmed } from '../../kit/staged/page/upload-picker.ts'
import type { PickerRules } from '../../kit/staged/page/upload-record.ts'
import type { ImageAnswer } from '../../kit/staged/staged-commands.ts'
import { IMAGE_TOOL, UPLOAD_ROOT } from '../bilibili-commands.ts'
import { coverAreas, DIALOG, pickers } from './bilibili-cover.ts'
import { BILIBILI_DRAFT } from './bilibili-fields.ts'

export const BILIBILI_PICKER: PickerRules = {
  draft: BILIBILI_DRAFT,
  mark: '__vyrBilibiliUpload',
  rootAttribute: UPLOAD_ROOT,
  pickers,
  coverAreas,
  transientButton: IMAGE_TOOL,
  imageButtons() {
    const tools = findPressable(document, IMAGE_TOOL, SHOWN)
    return tools.length > 0 ? tools : innermost(labelledImageButtons(coverAreas()))
  },
  refusePreview(picker, { purpose }) {
    const heading = picker.matches(DIALOG) && wordsOf(picker.querySelector('.vui_dialog--header'))
    if (purpose === 'cover' && heading === '选择封面的截取位置') return refuseCrop(picker)
    return previewsIn(picker).length === 1 ? undefined : unconfirmed('preview')
  },
}

/** The crop shows its one picture three times: whole, as the layer to move, and as the result. */
function refuseCrop(dialog: HTMLElement): ImageAnswer | undefined {
  const originals = all<HTMLImageElement>(dialog, '.vui_image-crop--s1 img')
  const layers = all<HTMLImageElement>(dialog, '.vui_image-crop--s2 img')
  // The misspelling is the platform's.
  const results = allVisible(dialog, '.image-dialog .crop-preivew', SHOWN)
  const [original, layer, result] = [only(originals), only(layers), only(results)]
  const source = original ? sourceOf(original) : ''
  const diagnostic = {
    originals: originals.length,
    layers: layers.length,
    results: results.length,
    previews: previewsIn(dialog).length,
    totalImages: all(dialog, 'img').length,
    blob: source.replace(/\/[a-zA-Z\d-]+$/u, '/') === `blob:${location.origin}/`,
    sameLayer: layer !== undefined && sourceOf(layer) === source,
    sameBackground: result !== undefined && source !== '' && backgroundAddress(result) === source,
  }
  const { previews, totalImages, blob, sameLayer, sameBackground } = diagnostic
  const isReady = previews === 2 && totalImages === 2 && blob && sameLayer && sameBackground
  return isReady ? undefined : { ...unconfirmed('crop-preview'), diagnostic }
}
