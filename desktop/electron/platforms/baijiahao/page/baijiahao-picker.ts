import { innermost, only } from '../../../page/elements.ts'
import { allVisible } from '../../../page/visibility.ts'
import { findPressable } from '../../kit/page/controls.ts'
import { backgroundAddress, isLoaded } from '../../kit/page/images.ts'
import { SHOWN, wordsOf } from '../../kit/page/page-basics.ts'
import { labelledImageButtons, previewsIn } from '../../kit/staged/page/upload-controls.ts'
import { unconfirmed } from '../../kit/staged/page/upload-picker.ts'
import type { PickerRules, Upload } from '../../kit/staged/page/upload-record.ts'
import type { ImageAnswer } from '../../kit/staged/staged-commands.ts'
import { UPLOAD_ROOT } from '../baijiahao-commands.ts'
import { coverAreas, NEWS_COVER, pickers } from './baijiahao-cover.ts'
import { beginCoverCrop } from './baijiahao-cover-crop.ts'
import { BAIJIAHAO_DRAFT } from './baijiahao-fields.ts'
import { dismissPromotions } from './baijiahao-promotions.ts'

const TOOLBAR_ENTRY = '#ueditor .edui-editor-toolbarbox .edui-for-insertimage'
const CARD = '.imageModal-draggable-area .image-wrapper'
const CARD_PICTURE = '.local-upload-op-image .cheetah-ui-pro-base-image .image[role="image"]'
const ONE_UPLOADED = /^1张上传成功(?:拖动可调整顺序)?$/u

interface ProbedUpload extends Upload {
  backgroundPreview?: { picture: Element; address: string; probe: HTMLImageElement }
}

export const BAIJIAHAO_PICKER: PickerRules = {
  draft: BAIJIAHAO_DRAFT,
  mark: '__vyrBaijiahaoUpload',
  rootAttribute: UPLOAD_ROOT,
  pickers,
  coverAreas,
  imageButtons() {
    const rule = { ...SHOWN, outside: '.edui-state-disabled,.edui-disabled' }
    const inToolbar = findPressable(document, TOOLBAR_ENTRY, rule)
    return innermost([...new Set([...inToolbar, ...labelledImageButtons(coverAreas())])])
  },
  beforeInsertion: dismissPromotions,
  coverEntryArea: (area) =>
    area.matches(NEWS_COVER) ? area.querySelector('.cheetah-form-item-control') : area,
  chooseFromBody: (area, editor, { bodyImageKeys = [] }) =>
    area.matches(NEWS_COVER) ? beginCoverCrop(editor, bodyImageKeys) : undefined,
  refusePreview(picker, upload) {
    const { length } = previewsIn(picker)
    const [panel] = allVisible(picker, '.cheetah-ui-pro-image-modal-local-upload', SHOWN)
    if (length === 0 && panel && upload.purpose === 'body') return refuseCard(panel, upload)
    return length === 1 ? undefined : unconfirmed('preview')
  },
}

/** The newer picker shows its picture as a background, of which the page doesn't tell if it loaded. */
function refuseCard(panel: HTMLElement, upload: ProbedUpload): ImageAnswer | undefined {
  const card = only(allVisible(panel, CARD, SHOWN))
  const picture = card && only(allVisible(card, CARD_PICTURE, SHOWN))
  if (!picture || !ONE_UPLOADED.test(wordsOf(panel.querySelector('.status')))) {
    return unconfirmed('local-preview-count')
  }
  const address = backgroundAddress(picture)
  if (address.replace(/\/[\da-f-]{36}$/u, '/') !== `blob:${location.origin}/`) {
    return unconfirmed('local-preview-source')
  }
  let preview = upload.backgroundPreview
  if (preview?.picture !== picture || preview.address !== address) {
    preview = { picture, address, probe: Object.assign(new Image(), { src: address }) }
    upload.backgroundPreview = preview
  }
  return isLoaded(preview.probe) ? undefined : unconfirmed('local-preview-loading')
}
