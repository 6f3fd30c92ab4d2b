/** The form below the article: cover, declaration and revenue options. */
import { noteDeclaring } from '../kit/draft-steps.ts'
import type { CoverAnswer } from './toutiao-commands.ts'
import { TOUTIAO_PUBLISH_OPTIONS } from './toutiao-content.ts'
import { isPictureCover, showsFirstImages } from './toutiao-cover-proof.ts'
import { deliverImage } from './toutiao-image-steps.ts'
import type { ToutiaoRun } from './toutiao-run.ts'
import { FAILURES } from './toutiao-texts.ts'

const OPTIONS_WRITE_MS = 10_000
const OPTIONS_READ_MS = 15_000

export async function setCover(run: ToutiaoRun): Promise<void> {
  run.stage('cover')
  const cover = await chooseCover(run)
  if (run.content.images.length === 0) return
  if (!isPictureCover(cover)) run.fail(FAILURES.coverNotPinned)
  const coverKeys = Object.freeze([...(cover.keys ?? [])])
  // Whoever publishes by hand may choose another, and even the same one is cropped to a new image.
  const allowNoCover = !run.options.automatic
  run.spec = { ...run.spec, coverKeys, coverMode: cover.mode, allowNoCover }
}

/** The declaration is read back later, with everything else that a publication waits for. */
export async function setDeclarations(run: ToutiaoRun): Promise<void> {
  if (run.options.task.declareAI) {
    noteDeclaring(run)
    await run.browser.command('ai', { write: true })
  }
  const writeMs = Math.min(OPTIONS_WRITE_MS, run.timing.timeoutMs)
  await run.wait(writeMs, FAILURES.optionsNotSet, () => optionsHold(run, { write: true }))
  await run.wait(OPTIONS_READ_MS, FAILURES.optionsNotKept, () => optionsHold(run))
}

export async function optionsHold(run: ToutiaoRun, { write } = { write: false }): Promise<boolean> {
  const answer = await run.browser.command('options', { ...TOUTIAO_PUBLISH_OPTIONS, write })
  return answer.verified === true
}

async function chooseCover(run: ToutiaoRun): Promise<Partial<CoverAnswer>> {
  const { browser } = run
  const [image] = run.content.images
  const { imageKeys: expectedKeys = [] } = run.spec
  const [expectedKey] = expectedKeys
  const request = { write: true, open: true, expectedKey, expectedKeys, noImage: !image }
  let uploaded = false

  const isDone = (cover: Partial<CoverAnswer>): boolean => {
    if (!cover.ready || cover.selecting) return false
    if (!image || showsFirstImages(cover, expectedKeys)) return true
    // A crop has a key of its own: only how it was chosen shows that it is the article's.
    const isFromArticle = uploaded || cover.sourceKey === expectedKey
    return cover.accepted === true && cover.mode === '单图' && isFromArticle
  }
  try {
    return await run.wait(run.waits.coverUpload, FAILURES.coverNotSet, async () => {
      const cover = await browser.command('cover', request)
      if (cover.ambiguous || cover.failed) run.fail(FAILURES.coverUnclear)
      if (isDone(cover)) return cover
      if (cover.uploadRequired && image && !uploaded) {
        uploaded = true
        await deliverImage(run, image, { purpose: 'cover' })
      }
      if (uploaded) {
        const picker = await browser.command('image', { purpose: 'cover', confirm: true })
        if (picker.failed) run.fail(FAILURES.coverRefused)
      }
      return undefined
    })
  } finally {
    if (uploaded) await browser.discardImage()
  }
}
