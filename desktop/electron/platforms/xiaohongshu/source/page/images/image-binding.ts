/** Follows the one image that an attempt brings into the body, until it is bound to the model. */
import { all } from '../../../../../page/elements.ts'
import { CONTENT_IMAGES, sourceOf } from '../../../../kit/page/images.ts'
import { assetKey, isLocalSource } from '../../../shared/asset-key.ts'
import { IMAGE_BLOCK } from '../../../shared/page/editor-selectors.ts'
import type { BindingStore } from '../../../shared/page/source-slots.ts'
import { textBefore } from '../../../shared/page/text-before.ts'
import {
  REPRESENTATION_PENDING,
  type ImageAnswer,
  type ImageRequest,
  type ModelRow,
} from '../../source-commands.ts'
import {
  boundKeys,
  failStore,
  isDecoded,
  readRow,
  showsRow,
  verifyShown,
  verifyStore,
} from './binding-store.ts'
import type { BoundJob, Candidate } from './image-job.ts'

/**
 * The first decoded read answers 'source-binding-readback' and the second one binds. A single look
 * could catch an image that is about to be replaced.
 */
const DECODED_READS_NEEDED = 2

/** Between two commands an image could go and another take its place. The watch outlasts the job. */
export function watchBody(job: BoundJob): void {
  // The store holds one observer. The earlier job's is disconnected first, as its callback would
  // judge the body by the wrong job.
  const { store } = job
  store.observer?.disconnect()
  store.observer = new MutationObserver((mutations) => {
    // Removals are taken from the records, not from the body as it is now. An image that is taken
    // out and put back at once leaves the body looking the same, yet still fails the store.
    const removed = mutations.flatMap(({ removedNodes }) => [...removedNodes])
    if (removed.some(holdsImage)) failStore(store, 'existing-images-changed')
    observeBody(job)
  })
  // Naming an attributeFilter turns on the watching of attributes by itself, so a changed src or
  // srcset also leads to observeBody.
  store.observer.observe(store.body, {
    childList: true,
    subtree: true,
    attributeFilter: ['src', 'srcset'],
  })
}

export function confirmBoundImage(
  job: BoundJob,
  { pageModel, sourceDelivery }: ImageRequest,
): ImageAnswer {
  // Mutation callbacks run later, as microtasks, so the body is looked at once more here before
  // the answer is formed.
  const { store, candidate } = observeBody(job)
  const finding = verifyStore(store, pageModel)
  // A pending representation is a wait and leaves the store intact; every other finding fails it.
  if (finding === REPRESENTATION_PENDING) return waiting(finding)
  if (finding) return refuse(store, finding)
  if (sourceDelivery !== true) return waiting('file-assignment')
  // Asking again after the binding gives the same answer and adds no second entry.
  if (job.accepted) return bound(store)
  return candidate ? bind(job, candidate, pageModel?.images ?? []) : waiting('waiting-for-image')
}

function observeBody(job: BoundJob): BoundJob {
  const failure = verifyShown(job.store) || sightNewImage(job)
  if (failure) failStore(job.store, failure)
  return job
}

/** Only an image that began as a local preview, at the marker's place, can be the delivered file. */
function sightNewImage(job: BoundJob): string | undefined {
  const { body, entries } = job.store
  // The bound images come first, so the slice leaves what is new: with one entry and the images A
  // and B, img is B and another is undefined.
  const [img, another] = all<HTMLImageElement>(body, CONTENT_IMAGES).slice(entries.length)
  if (!img) return undefined
  if (another || job.accepted) return 'image-count-changed'
  const block = img.closest(IMAGE_BLOCK)
  if (job.phase !== 'picker-opened' || !block || !body.contains(block)) {
    return 'image-position-changed'
  }
  // The local preview is demanded only at the first sighting. Once there is a candidate, its
  // source may turn into the hosted address.
  if (!job.candidate && (!isLocalSource(img.src) || img.srcset)) return 'source-not-observed'

  // The first sighting fixes the element, block and blob, and every later look is compared with
  // them. A source other than that blob passes only if its asset key is the one that bind has
  // recorded.
  const candidate = (job.candidate ??= { img, block, blob: img.src, reads: 0 })
  const isSame =
    candidate.img === img &&
    candidate.block === block &&
    all(block, 'img').length === 1 &&
    !img.srcset &&
    textBefore(body, img) === job.rawPrefix &&
    (img.src === candidate.blob || assetKey(img.src) === candidate.key)
  return isSame ? undefined : 'image-position-changed'
}

function bind(job: BoundJob, candidate: Candidate, rows: readonly ModelRow[]): ImageAnswer {
  const { store } = job
  const { img, block, blob } = candidate
  // Entries are in body order, so their number is also the index of the new image's row: with one
  // entry bound, the new row is rows[1].
  const index = store.entries.length
  const isInBody = all(store.body, CONTENT_IMAGES).length === index + 1
  // The model was read just before the image came.
  if (!candidate.key && isInBody && rows.length === index) return waiting('source-model-pending')
  const row = readRow(rows[index])
  if (!isInBody || rows.length !== index + 1 || !row?.prefixMatches || !row.direct) {
    return refuse(store, 'image-position-changed')
  }
  const { key, position, complete } = row
  // Once a key has been recorded, the row may not change any more. Another key or position, or an
  // upload that is no longer complete, is a refusal and not a wait.
  if (candidate.key && (!complete || key !== candidate.key || position !== candidate.position)) {
    return refuse(store, 'existing-images-changed')
  }
  if (!complete || !key) return waiting('local-preview')

  // The key and position are set before showsRow compares the candidate with the row, and they
  // stay for the comparison at the next read.
  Object.assign(candidate, { key, position })
  if (!showsRow(candidate, row)) return refuse(store, 'image-position-changed')
  // A read that finds the image not decoded sets the count back to 0, so the two reads must follow
  // each other.
  candidate.reads = isDecoded(img, row) ? candidate.reads + 1 : 0
  if (candidate.reads === 0) return waiting('local-image-loading')
  if (candidate.reads < DECODED_READS_NEEDED) return waiting('source-binding-readback')

  // With this entry the image moves from the new ones to the bound ones: sightNewImage slices past
  // it from now on, and any further image counts as one too many for this job.
  store.entries.push({
    img,
    block,
    blob,
    prefix: job.rawPrefix,
    reads: candidate.reads,
    key,
    position,
    attempt: job.attempt,
    source: sourceOf(img),
    representation: row.kind === 'local' ? 'local-decoded' : 'hosted-decoded',
  })
  job.accepted = true
  return bound(store)
}

/**
 * The answer says editorBound but leaves confirmed false. Its representation is that of the newest
 * entry, while imageKeys covers the whole store.
 */
function bound(store: BindingStore): ImageAnswer {
  const representation = store.entries.at(-1)?.representation
  return {
    confirmed: false,
    editorBound: true,
    imageKeys: boundKeys(store),
    representation,
    remoteDecoded: representation === 'hosted-decoded',
    stage: 'source-editor-bound',
  }
}

function waiting(stage: string): ImageAnswer {
  return { confirmed: false, editorBound: false, stage }
}

/**
 * The answer carries the reason that failStore returns, not the finding itself.
 */
function refuse(store: BindingStore, finding: string): ImageAnswer {
  const reason = failStore(store, finding)
  return { ...waiting(reason), reason }
}

/**
 * A removed paragraph or wrapper counts if an image lies anywhere inside it. Text nodes are not
 * elements and do not count.
 */
function holdsImage(node: Node): boolean {
  return (
    node instanceof Element &&
    (node.matches(`${CONTENT_IMAGES},${IMAGE_BLOCK}`) ||
      node.querySelector(CONTENT_IMAGES) !== null)
  )
}
