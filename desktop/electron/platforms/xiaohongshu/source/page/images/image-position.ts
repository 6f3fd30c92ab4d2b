/** The editor puts an image where its caret is. So the marker makes way, and the caret must stay. */
import { selectMarker, type Editor } from '../../../../../page/editing.ts'
import { all } from '../../../../../page/elements.ts'
import { sameList } from '../../../../kit/lists.ts'
import { CONTENT_IMAGES, sourceOf } from '../../../../kit/page/images.ts'
import type { ImageAnswer } from '../../source-commands.ts'
import { stopPosition, type BoundJob, type ImageJob } from './image-job.ts'

/** By the editor's ordinary input, and once at most. */
export function deleteMarker(job: BoundJob, { body }: Editor): ImageAnswer {
  const prepared = { prepared: true, stage: 'position-check' }
  if (isMarkerDeleted(job)) return prepared
  if (job.phase !== 'marker-selected') return stopPosition(job, 'image-job-consumed')
  const isUnchanged =
    body === job.store.body && body.textContent === job.beforeText && hasSameSources(job)
  if (!isUnchanged || !selectMarker(body, job.marker)) return stopPosition(job, 'editor-changed')
  if (getSelection()?.toString() !== job.marker) return stopPosition(job, 'marker-selection')

  // First, so that no second call deletes what stands before the caret by then.
  job.phase = 'position-check'
  return document.execCommand('delete') ? prepared : stopPosition(job, 'marker-delete-rejected')
}

export function confirmPosition(job: ImageJob, editor: Editor): ImageAnswer {
  if (!job.longForm || !isMarkerDeleted(job)) {
    return { ready: false, reason: 'position-not-prepared', stage: 'position-unconfirmed' }
  }
  const failure = positionFailure(job, editor)
  if (failure) return stopPosition(job, failure)
  job.phase = 'position-ready'
  job.store.expectedText = job.expectedText
  return { ready: true, stage: 'position-ready' }
}

export function openPicker(job: BoundJob, editor: Editor): ImageAnswer {
  const failure =
    job.phase === 'position-ready' ? positionFailure(job, editor) : 'position-not-prepared'
  if (failure) return stopPosition(job, failure)
  job.phase = 'picker-opened'
  job.entry.click()
  return { opened: true, entryOpened: true, stage: 'file-assignment' }
}

export function currentSources(body: HTMLElement): string[] {
  return all<HTMLImageElement>(body, CONTENT_IMAGES).map(sourceOf)
}

function positionFailure(job: BoundJob, { body }: Editor): string | undefined {
  if (body !== job.store.body || !body.contains(job.block)) return 'editor-changed'
  if (body.textContent !== job.expectedText) return 'marker-delete-mismatch'
  if (!hasSameSources(job)) return 'existing-images-changed'

  const selection = getSelection()
  const caret = selection?.rangeCount === 1 ? selection.getRangeAt(0) : undefined
  if (!caret?.collapsed || !job.block.contains(caret.startContainer)) return 'position-changed'
  const upToCaret = caret.cloneRange()
  upToCaret.setStart(body, 0)
  return upToCaret.toString() === job.rawPrefix ? undefined : 'position-changed'
}

function isMarkerDeleted({ phase }: BoundJob): boolean {
  return phase === 'position-check' || phase === 'position-ready'
}

function hasSameSources({ store, beforeSources }: BoundJob): boolean {
  return sameList(currentSources(store.body), beforeSources)
}
