/** Which job an image command belongs to, and which of the two ways it takes. */
import type { Editor } from '../../../../../page/editing.ts'
import { canonicalText } from '../../../../../page/page-text.ts'
import { markPickerScope } from '../../../../kit/page/body-image-entries.ts'
import type { CommandHandlers } from '../../../../kit/page/editor-command.ts'
import { hasUuidCharacters } from '../../../shared/plain-data.ts'
import type { ImageAnswer, ImageRequest, SourceCommands } from '../../source-commands.ts'
import { findEditor, imageRows } from '../editor-fields.ts'
import { beginBoundJob } from './bound-job.ts'
import { confirmBoundImage } from './image-binding.ts'
import { findImageEntries, findUploadPanels, isLongFormButton } from './image-entries.ts'
import {
  jobSlot,
  selectMarkerPlace,
  stopPosition,
  type BoundJob,
  type ImageJob,
} from './image-job.ts'
import { confirmPosition, deleteMarker, openPicker } from './image-position.ts'
import { confirmDialogImage, offerDialogInput } from './upload-dialog.ts'

type OpenRequest = SourceCommands['image']['input']

/**
 * Carries both opened and confirmed, because opening and confirming commands share it.
 */
const NO_EDITOR = { opened: false, confirmed: false, reason: 'editor' }

/**
 * Every command but image goes through withJob or withAttempt, so it acts only on the job that
 * image has left in the slot for the same marker. longForm then chooses between the toolbar's way
 * and the dialog's.
 */
export const IMAGE_COMMANDS = {
  image: openImage,
  'image-prepare': (request) =>
    withJob(request, (job, editor) =>
      job.longForm ? deleteMarker(job, editor) : { prepared: false, reason: 'not-long-form' },
    ),
  'image-ready': (request) => withJob(request, confirmPosition),
  imageUpload: (request) =>
    withAttempt(request, (job) => {
      if (!hasUuidCharacters(request.uploadId))
        return { inputReady: false, reason: 'invalid-upload' }
      if (!job.longForm) return offerDialogInput(job, request)
      // The toolbar's click has opened the chooser itself.
      return { inputReady: false, clicked: job.phase === 'picker-opened', stage: 'file-assignment' }
    }),
  imageConfirm: (request) =>
    withAttempt(request, (job, { body }) =>
      job.longForm ? confirmBoundImage(job, request) : confirmDialogImage(job, body, request),
    ),
} satisfies Partial<CommandHandlers<SourceCommands>>

/**
 * An ambiguous or missing control is refused before the marker is selected or a job is made, so
 * those refusals change nothing. The same request can be sent again: a long-form job for this
 * marker is resumed, not begun anew.
 */
function openImage(request: OpenRequest): ImageAnswer {
  const { marker } = request
  const editor = findEditor()
  if (!editor || !marker) return NO_EDITOR
  const [panel, otherPanel] = findUploadPanels()
  const [entry, otherEntry] = findImageEntries()
  // An open panel goes before any entry, and an entry is widened to its label if it has one. With
  // a panel open, several entries are no ambiguity.
  const scope = panel ?? entry?.closest('label') ?? entry
  if (otherPanel || (!panel && otherEntry))
    return { opened: false, reason: 'ambiguous-local-upload' }
  if (!scope) return { opened: false, reason: 'missing-local-upload' }

  const earlier = jobSlot().__vyrXhsImageUpload
  if (earlier?.longForm && earlier.marker === marker) {
    // An open panel passes no entry on, so the comparison in resumeBoundJob fails and the job
    // stops with 'editor-changed'.
    return resumeBoundJob(earlier, editor, panel ? undefined : entry, request)
  }
  // Only an accepted long-form job may give up its slot. Replacing one that is still under way
  // would lose track of its image.
  if (earlier?.longForm && !earlier.accepted) return notOpened('image-job-pending')
  const place = selectMarkerPlace(editor.body, marker)
  if (!place) return notOpened('marker')

  if (!panel && entry && isLongFormButton(entry) && editor.body.matches('.tiptap.ProseMirror')) {
    const job = beginBoundJob({ editor, entry, place }, request)
    // beginBoundJob returns a text when it refuses. The slot is not written then, and the earlier
    // job stays.
    if (typeof job === 'string') return { ...notOpened(job), prepared: false, ready: false }
    jobSlot().__vyrXhsImageUpload = job
    return resumeBoundJob(job, editor, entry, request)
  }
  // The keys of the images already in the body are kept here, so that the inserted one can be told
  // from them later.
  jobSlot().__vyrXhsImageUpload = {
    longForm: false,
    marker,
    entry: entry ?? scope,
    prefix: canonicalText(place.rawPrefix),
    before: imageRows(editor.body).map(({ key }) => key),
  }
  markPickerScope(scope)
  // A missing openEntry counts as leave to click; only an explicit false holds the click back. An
  // open panel needs none.
  if (!panel && request.openEntry !== false) entry?.click()
  return { opened: true }
}

function resumeBoundJob(
  job: BoundJob,
  editor: Editor,
  entry: HTMLElement | undefined,
  { sourceAttempt, openEntry }: OpenRequest,
): ImageAnswer {
  // These mismatches end the job through stopPosition, so a later request with the right attempt
  // is refused as well.
  if (job.failed || job.attempt !== sourceAttempt) return stopPosition(job, 'attempt-mismatch')
  if (editor.body !== job.store.body || entry !== job.entry)
    return stopPosition(job, 'editor-changed')
  // The chooser is already open, so a repeated request is answered without a second click.
  if (job.phase === 'picker-opened')
    return { opened: true, entryOpened: true, stage: 'file-assignment' }
  markPickerScope(entry.closest('label') ?? entry)
  return openEntry === false
    ? { opened: true, positionPreparation: true, stage: 'position-check' }
    : openPicker(job, editor)
}

type JobStep = (job: ImageJob, editor: Editor) => ImageAnswer

/**
 * The marker is the job's identity: another marker gets 'not-armed' and leaves the job as it is. A
 * failed long-form job answers its first failure, and the step does not run.
 */
function withJob({ marker }: ImageRequest, step: JobStep): ImageAnswer {
  const editor = findEditor()
  if (!editor || !marker) return NO_EDITOR
  const job = jobSlot().__vyrXhsImageUpload
  if (job?.marker !== marker) return { confirmed: false, reason: 'not-armed' }
  return job.longForm && job.failed ? stopPosition(job, job.failed) : step(job, editor)
}

/**
 * Adds the attempt to withJob's checks, for long-form jobs only, since a dialog's job carries
 * none. A wrong attempt does not merely refuse the command but ends the job.
 */
function withAttempt(request: ImageRequest, step: JobStep): ImageAnswer {
  return withJob(request, (job, editor) =>
    job.longForm && job.attempt !== request.sourceAttempt
      ? stopPosition(job, 'attempt-mismatch')
      : step(job, editor),
  )
}

function notOpened(reason: string): ImageAnswer {
  return { opened: false, reason, stage: 'position-unconfirmed' }
}
