/** One image's way into the body: open the panel, upload, confirm, then delete its marker. */
import { all, only } from '../../../page/elements.ts'
import { allVisible, isVisible } from '../../../page/visibility.ts'
import type { PickerAnswer } from '../../kit/common-commands.ts'
import { entryLabel } from '../../kit/page/body-image-entries.ts'
import { BUTTONS, isEnabled, labelled } from '../../kit/page/controls.ts'
import { AMBIGUOUS_UPLOAD, isUploaded } from '../../kit/page/images.ts'
import { SHOWN } from '../../kit/page/page-basics.ts'
import type { SohuCommands } from '../sohu-commands.ts'
import { imageRows } from './sohu-content.ts'
import { coverRegions, findEditor } from './sohu-fields.ts'
import {
  inspectImageInsertion,
  markerSnapshot,
  selectMarker,
  type ImageAttempt,
} from './sohu-image-place.ts'
import {
  confirmationTargets,
  imagePanelContent,
  imagePanels,
  panelUploadPending,
  showsOneImage,
} from './sohu-panels.ts'
import { uploadTarget } from './sohu-upload.ts'

const TOOLBAR_ENTRIES = '.edui-for-insertimage,.edui-for-simpleupload,.ql-image'
const ENTRY_LABELS = new Set(['插入图片', '添加图片', '上传图片', '正文配图'])
const CONFIRMATIONS = ['确定', '确认', '插入', '插入图片', '确认插入', '完成']

const marks = globalThis as { __vyrSohuImage?: ImageAttempt }

export function openImagePanel({ marker }: { marker: string }): { opened: boolean } {
  const body = findEditor()?.body
  const snapshot = body && markerSnapshot(body, marker)
  if (!body || !snapshot) return { opened: false }
  const rows = imageRows(body)
  const isAtRest = rows.every(isUploaded) && imagePanels('body').length === 0
  const entry = only(imageEntries())
  if (!isAtRest || !entry || !selectMarker(body, marker)) return { opened: false }
  const beforeKeys = rows.map(({ key }) => key)
  marks.__vyrSohuImage = { marker, confirmed: false, beforeKeys, ...snapshot.surroundings }
  entry.click()
  return { opened: true }
}

export function offerImageInput(offer: SohuCommands['imageUpload']['input']): PickerAnswer {
  if (!attemptFor(offer.marker)) return { inputReady: false }
  const [panel, another] = imagePanels('body')
  if (another) return AMBIGUOUS_UPLOAD
  if (!panel || imagePanelContent(panel)?.querySelector('img')) return { inputReady: false }
  return uploadTarget(panel, offer)
}

export function confirmImage({
  marker,
}: {
  marker: string
}): SohuCommands['imageConfirm']['answer'] {
  const attempt = attemptFor(marker)
  const body = findEditor()?.body
  if (!attempt || !body) return { confirmed: false }
  if (attempt.confirmed) return { confirmed: true }
  const panels = imagePanels('body')
  if (panels.some(asksForSignUpDetails))
    return { confirmed: false, blocker: 'account-setup-required' }
  if (panels.length === 0) {
    // Some versions insert the image and close their panel by themselves.
    attempt.confirmed = inspectImageInsertion(body, attempt).ready
    return { confirmed: attempt.confirmed }
  }
  const panel = only(panels)
  const button = panel && findConfirmation(panel)
  // The platform inserts at the selection, which the panel may have taken.
  if (!button || !selectMarker(body, marker)) return { confirmed: false }
  attempt.confirmed = true
  button.click()
  return { confirmed: true }
}

/** Deletes nothing but the marker, and that only once the image is proved in its place. */
export function settleImage({
  marker,
}: {
  marker: string
}): SohuCommands['image-settle']['answer'] {
  const attempt = attemptFor(marker)
  if (!attempt?.confirmed) return unsettled('missing-image-confirmation')
  const body = findEditor()?.body
  if (!body) return unsettled('missing-image-attempt')
  const insertion = inspectImageInsertion(body, attempt)
  if (!insertion.ready) return unsettled(insertion.reason)
  if (insertion.hasMarker) {
    if (!selectMarker(body, marker)) return unsettled('marker-selection-failed')
    if (!body.ownerDocument.execCommand('delete')) return unsettled('marker-delete-failed')
    const after = inspectImageInsertion(body, attempt)
    if (!after.ready || after.hasMarker || after.key !== insertion.key)
      return unsettled('marker-delete-unconfirmed')
  }
  attempt.settledKey = insertion.key
  return { settled: true, imageKey: insertion.key }
}

function attemptFor(marker: string): ImageAttempt | undefined {
  const attempt = marks.__vyrSohuImage
  return attempt?.marker === marker ? attempt : undefined
}

function imageEntries(): HTMLElement[] {
  const covers = coverRegions()
  const candidates = all(document, `${BUTTONS},${TOOLBAR_ENTRIES}`).map(
    (candidate) => candidate.closest<HTMLElement>(BUTTONS) ?? candidate,
  )
  return [...new Set(candidates)].filter((entry) => {
    const label = entryLabel(entry)
    return (
      (entry.matches(TOOLBAR_ENTRIES) || ENTRY_LABELS.has(label)) &&
      isVisible(entry, SHOWN) &&
      isEnabled(entry) &&
      !covers.some((cover) => cover.contains(entry))
    )
  })
}

function asksForSignUpDetails(panel: HTMLElement): boolean {
  return labelled(allVisible(panel, '*', SHOWN), '请完善入驻信息再上传').length > 0
}

function findConfirmation(panel: HTMLElement): HTMLElement | undefined {
  const content = imagePanelContent(panel)
  if (!content || !isVisible(content, SHOWN) || panelUploadPending(content)) return undefined
  return showsOneImage(content) ? only(confirmationTargets(content, ...CONFIRMATIONS)) : undefined
}

function unsettled(reason: string) {
  return { settled: false, reason }
}
