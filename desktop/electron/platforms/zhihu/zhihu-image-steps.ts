import type { LoadedImage } from '../../publishing/content/prepared-content.ts'
import { waitForContent, withArmedImage } from '../kit/draft-steps.ts'
import { imageKeysToPin } from '../kit/image-keys.ts'
import { sameList } from '../kit/lists.ts'
import { waitForDraftId } from './zhihu-opening.ts'
import type { ZhihuRun } from './zhihu-run.ts'
import { chooserFailure, FAILURES } from './zhihu-texts.ts'

const MAX_RETRIES = 2

export async function uploadImages(run: ZhihuRun): Promise<void> {
  if (run.content.images.length > 0) {
    // The first autosave changes the page's address, which would revoke an armed image.
    await waitForDraftId(run, FAILURES.noDraftForImages)
    run.stage('images')
  }
  for (const [index, image] of run.content.images.entries()) await placeImage(run, image, index)
  await waitForContent(run, FAILURES.contentDiffers)
}

/** Puts one image where its marker stood, and pins what the platform calls it. */
async function placeImage(run: ZhihuRun, image: LoadedImage, index: number): Promise<void> {
  const slot = await run.browser.prepareImage(image)
  if (!slot.prepared) {
    run.fail(
      slot.reason === 'marker-delete-rejected' ? FAILURES.slotNotDeleted : FAILURES.slotNotSelected,
    )
  }
  await withArmedImage(run.browser, image, async () => {
    const throughChooser = await handOver(run, image)
    const pressLibrary = libraryPresser(run, index, throughChooser ? MAX_RETRIES : 0)
    const imageKeys = await run.wait(run.waits.imageUpload, FAILURES.imageNotUploaded, async () => {
      const placed = await readPlacedKeys(run, index)
      if (!placed) await pressLibrary()
      return placed
    })
    run.spec = { ...run.spec, imageKeys }
  })
}

/** Whether the file went through the chooser. An editor without an image button gets it pasted. */
async function handOver(run: ZhihuRun, image: LoadedImage): Promise<boolean> {
  const { browser } = run
  const {
    inserted,
    chooser,
    reason = '',
  } = await browser.command('image', { ...image, chooser: true })
  if (inserted !== true) {
    if (reason === 'marker-delete-rejected') run.fail(FAILURES.slotNotDeleted)
    run.fail(
      reason.startsWith('marker-selection') ? FAILURES.slotNotSelected : FAILURES.imageNotTaken,
    )
  }
  if (chooser !== true) return false
  const upload = await browser.takeImageUpload({
    openPicker: (uploadId, openEntry) =>
      browser.command('image', { openPicker: true, uploadId, openEntry }),
  })
  return upload.uploaded || run.fail(chooserFailure(upload.reason))
}

/** The images' identities, once the draft holds this image, those before it and the later markers. */
async function readPlacedKeys(
  run: ZhihuRun,
  index: number,
): Promise<readonly string[] | undefined> {
  const { spec } = run
  const draft = await run.browser.command('check', spec)
  const laterMarkers = spec.images.slice(index + 1).map(({ marker }) => marker)
  const placed =
    draft.ready &&
    draft.titleMatches &&
    draft.pending === false &&
    draft.imageCount === index + 1 &&
    sameList(draft.markers, laterMarkers)
  return placed ? imageKeysToPin(draft.imageKeys, index + 1, spec.imageKeys) : undefined
}

/** The answered function presses what the media library offers next: a retry, or its insert button. */
function libraryPresser(run: ZhihuRun, index: number, maxRetries: number): () => Promise<void> {
  const { browser } = run
  let inserted = false
  let retries = 0
  return async () => {
    if (inserted) return
    const { clicked, reason } = await browser.command('image-confirm')
    if (reason === 'upload-failed' && retries < maxRetries) {
      const retry = await browser.command('image-retry', { ...run.spec, retryImageIndex: index })
      retries += 1
      if (retry.clicked) return
    }
    if (reason)
      run.fail(reason === 'unsupported-format' ? FAILURES.imageRejected : FAILURES.imageNotInserted)
    inserted = clicked === true
  }
}
