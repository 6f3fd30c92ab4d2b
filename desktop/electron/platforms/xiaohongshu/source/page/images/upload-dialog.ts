/** Placing an image in an editor that takes it through an upload dialog. Nothing is bound there. */
import { selectMarker } from '../../../../../page/editing.ts'
import { all, only } from '../../../../../page/elements.ts'
import { markerPositions } from '../../../../../core/markers.ts'
import { canonicalText } from '../../../../../page/page-text.ts'
import { allVisible, isVisible } from '../../../../../page/visibility.ts'
import type { UploadOffer } from '../../../../kit/common-commands.ts'
import { isForBody, markPickerScope } from '../../../../kit/page/body-image-entries.ts'
import {
  AMBIGUOUS_UPLOAD,
  CONTENT_IMAGES,
  imageInputs,
  isLoaded,
  tagUploadInput,
} from '../../../../kit/page/images.ts'
import { textBefore } from '../../../shared/page/text-before.ts'
import type { ImageAnswer, SourceCommands } from '../../source-commands.ts'
import { imageKey, imageRows, showsImages } from '../editor-fields.ts'
import { findButtons, findUploadPanels, isEnabled } from './image-entries.ts'
import type { DialogJob } from './image-job.ts'

const UPLOAD_LABELS = ['本地上传', '上传图片', '选择图片', '上传本地图片']
const INSERT_LABELS = ['插入图片', '插入', '确定', '确认', '完成']
const PREVIEW_ITEMS = '[role="option"],.image-item,.img-item,.image-preview'

const MISSING_UPLOAD = { inputReady: false, reason: 'missing-local-upload' }

export function offerDialogInput(job: DialogJob, offer: UploadOffer): ImageAnswer {
  if (findUploadPanels().length > 1) return AMBIGUOUS_UPLOAD
  const scope = findScope(job)
  if (!scope) return MISSING_UPLOAD
  markPickerScope(scope)
  job.previewBefore ??= imageRows(scope).map(({ key }) => key)

  const [input, otherInput] = imageInputs(scope).filter(
    (found) => found.accept && isEnabled(found) && isForBody(found),
  )
  if (input) {
    if (otherInput || (job.uploadInput ??= input) !== input) return AMBIGUOUS_UPLOAD
    return { inputReady: tagUploadInput(input, offer.uploadId) }
  }

  const [button, otherButton] = findButtons(scope, UPLOAD_LABELS)
  if (!button || otherButton) return button ? AMBIGUOUS_UPLOAD : MISSING_UPLOAD
  if (!offer.openEntry || job.localClicked) {
    return { inputReady: false, clicked: job.localClicked === true, scopeReady: true }
  }
  job.localClicked = true
  button.click()
  return { clicked: true }
}

export function confirmDialogImage(
  job: DialogJob,
  body: HTMLElement,
  { nativeUploaded }: SourceCommands['imageConfirm']['input'],
): ImageAnswer {
  job.nativeChanged ||= nativeUploaded
  if (!job.nativeChanged) return { confirmed: false, stage: 'file-assignment' }
  const imageKeys = acceptedKeys(job, body)
  if (imageKeys) return { confirmed: true, imageKeys, stage: 'editor-accepted' }
  const scope = job.confirmed ? undefined : findScope(job)
  return scope ? insertUpload(job, scope, body) : { confirmed: false, stage: 'waiting-for-image' }
}

function findScope({ entry }: DialogJob): HTMLElement | undefined {
  const scope = only(findUploadPanels()) ?? entry.closest('label')
  return scope && isVisible(scope) ? scope : undefined
}

function acceptedKeys(job: DialogJob, body: HTMLElement): string[] | undefined {
  const image = all<HTMLImageElement>(body, CONTENT_IMAGES)[job.before.length]
  if (!image || markerPositions(body.innerText, job.marker).length > 0) return undefined
  // An entry without a dialog puts the image in by itself, and nothing was selected.
  const keys = [...job.before, job.selectedKey ?? imageKey(image)]
  const isAtMarker = canonicalText(textBefore(body, image)) === job.prefix
  return isAtMarker && keys.every(Boolean) && showsImages(body, keys) ? keys : undefined
}

function insertUpload(job: DialogJob, scope: HTMLElement, body: HTMLElement): ImageAnswer {
  const [preview, otherPreview] = allVisible<HTMLImageElement>(scope, 'img').filter(
    (image) => isLoaded(image) && imageKey(image) && !job.previewBefore?.includes(imageKey(image)),
  )
  if (!preview || otherPreview) {
    return { confirmed: false, reason: preview ? 'ambiguous-upload-result' : 'upload-pending' }
  }
  const [insert, otherInsert] = findButtons(scope, INSERT_LABELS)
  if (!insert || otherInsert) {
    return { confirmed: false, reason: insert ? 'ambiguous-upload-result' : 'missing-insert' }
  }
  if (!job.selectedKey) {
    job.selectedKey = imageKey(preview)
    const item = preview.closest<HTMLElement>(PREVIEW_ITEMS) ?? preview
    item.click()
  }
  if (!selectMarker(body, job.marker)) return { confirmed: false, reason: 'marker' }
  job.confirmed = true
  insert.click()
  return { confirmed: false, inserted: true }
}
