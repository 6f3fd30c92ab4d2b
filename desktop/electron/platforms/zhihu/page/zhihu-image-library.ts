/** Taking one file through the media library. Nothing is clicked that might act on another file. */
import type { ContentSpec, PickerAnswer } from '../../kit/common-commands.ts'
import { areImageKeys } from '../../kit/image-keys.ts'
import { sameList } from '../../kit/lists.ts'
import { imageInputs, tagUploadInput } from '../../kit/page/images.ts'
import type { ImageOpening, PickerRequest } from '../zhihu-commands.ts'
import { checkDraft } from './zhihu-content.ts'
import { findEditor } from './zhihu-fields.ts'
import {
  imageLibrary,
  imageLibraryState,
  onlyEnabled,
  tracking,
  type TrackedUpload,
} from './zhihu-library-state.ts'

const MAX_RETRIES = 2

export function offerUploadInput({
  uploadId,
  openEntry,
}: PickerRequest): PickerAnswer | ImageOpening {
  if (!findEditor()) return { inserted: false }
  const library = imageLibrary()
  if (!library.root) return refusal(library.reason)
  const [input, another] = imageInputs(library.root)
  if (another) return refusal('ambiguous-local-upload')
  if (input && tagUploadInput(input, uploadId)) {
    trackUpload(library.root, input, uploadId)
    return { inputReady: true }
  }
  if (!openEntry) return refusal()
  // This mounts the input, or opens the system's chooser.
  library.label.click()
  return { clicked: true }
}

export function confirmImage(): { clicked: boolean; reason?: string } {
  const { library, status, upload, sameFile, uploaded = 0, insertButtons } = imageLibraryState()
  if (!library.root) return refusal(library.reason)
  if (status === 'ambiguous') return refusal('unexpected-image-count')
  if (status === 'unsupported-format') return refusal(status)
  if (status === 'upload-failed') return refusal(upload?.awaitingProgress ? undefined : status)
  if (upload) upload.awaitingProgress = false
  if (uploaded > 1) return refusal('unexpected-image-count')
  if (!upload || !sameFile || upload.insertRequested || status !== 'uploaded') return refusal()
  if (insertButtons.length > 1) return refusal('ambiguous-insert')
  const button = onlyEnabled(insertButtons)
  if (!button) return refusal()
  upload.insertRequested = true
  button.click()
  return { clicked: true }
}

export function retryImage(input: ContentSpec & { retryImageIndex: number }): { clicked: boolean } {
  const { status, upload, sameFile, uploaded, failed, insertButtons, retryControls } =
    imageLibraryState()
  const control = onlyEnabled(retryControls)
  const oneFailed =
    status === 'upload-failed' && failed === 1 && !uploaded && insertButtons.length === 1
  if (!upload || !control || !sameFile || !oneFailed) return refusal()
  if (upload.retries >= MAX_RETRIES || upload.awaitingProgress || upload.insertRequested)
    return refusal()
  if (!awaitsImage(input, input.retryImageIndex)) return refusal()
  upload.retries += 1
  upload.awaitingProgress = true
  control.click()
  return { clicked: true }
}

/** The draft holds the images before this one and the markers after it, and nothing in between. */
function awaitsImage(spec: ContentSpec, index: number): boolean {
  if (!spec.images[index] || !areImageKeys(spec.imageKeys, index)) return false
  const { titleMatches, pending, imageKeys, markers } = checkDraft(spec)
  const later = spec.images.slice(index + 1).map(({ marker }) => marker)
  return (
    titleMatches === true &&
    !pending &&
    sameList(imageKeys, spec.imageKeys) &&
    sameList(markers, later)
  )
}

function trackUpload(root: HTMLElement, input: HTMLInputElement, uploadId: string): void {
  const known = tracking.__vyrZhihuImageLibraryUpload
  if (known?.root === root && known.uploadId === uploadId) {
    // The library may have rendered its input anew.
    if (known.changes === 0) known.input = input
    return
  }
  const upload: TrackedUpload = {
    root,
    input,
    uploadId,
    retries: 0,
    awaitingProgress: false,
    changes: 0,
    dropped: false,
    insertRequested: false,
  }
  tracking.__vyrZhihuImageLibraryUpload = upload
  const counted = new WeakSet<Event>()
  const onChange = (event: Event): void => {
    const { target } = event
    if (!(target instanceof HTMLInputElement) || target.type !== 'file' || counted.has(event))
      return
    counted.add(event)
    upload.changes = Math.min(upload.changes + 1, 2)
    if (target !== upload.input || target.files?.length !== 1) upload.dropped = true
  }
  // An input that has left the library by then still tells its own listener.
  input.addEventListener('change', onChange, true)
  root.addEventListener('change', onChange, true)
  root.addEventListener('drop', () => (upload.dropped = true), true)
}

function refusal(reason?: string): { clicked: false; reason?: string } {
  return { clicked: false, ...(reason && { reason }) }
}
